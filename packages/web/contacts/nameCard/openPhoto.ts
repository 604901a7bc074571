/*
 * Wraps one picture in a list of its own and hands it to the preview over the bridge; an empty
 * path sends nothing.
 */
import { bridge } from '#common/shell'
import { vuexBridge } from '#common/vuexBridge'

/** Shows a person's picture large. */
export function openPhoto(path = '', name = '') {
  if (!path) return
  const picture = { name, path, from: { photo: path } }
  const imgData = { imgs: [picture], curImg: picture, type: 'view_edit' }
  const body = { imgData, tenantId: vuexBridge.getTenantId() }
  void bridge()?.dataSync.sendToPreview('dataSync.imageData', { body })
}
