import { type Fields, numberIn, textOf } from '#common/json'
import { vuexBridge } from '#common/vuexBridge'
import type { CloudFile } from '#http/callbacks/cloudFiles'
import { getSsoUrl } from '#http/ssoUrl'
import { pageActions } from '#common/pageActions'
import { getFileIcon } from '#web/base/fileIcon'

/** A file, as the document service is asked about it. */
export const cloudFileOf = (file: Fields): CloudFile => ({
  fid: textOf(file.fid) || textOf(file.id),
  entityType: numberIn(file.entityType) || 1,
  qz_id: textOf(file.qzId) || vuexBridge.getLogonUser()?.qz_id,
  shareDomainUrl: textOf(file.shareDomainUrl),
  business_tenant_id: textOf(file.businessTenantId),
  imFileType: numberIn(file.imFileType),
})

/** Pages about files of another space sign the user in there. */
export async function addressFor(file: Fields, url: string): Promise<string> {
  const space = textOf(file.qzId)
  const isElsewhere = space && space !== String(vuexBridge.getLogonUser()?.qz_id ?? '')
  if (Number(file.entityType) !== 1 || !isElsewhere) return url
  return (await getSsoUrl({ url, tenantId: vuexBridge.getTenantIdBySpaceId(space) })) || url
}

/** Shows a page about a file in a tab that carries the file's name. */
export function openFilePage(file: Fields, url: string) {
  const { imFileType } = file
  const look = {
    title: textOf(file.name) || textOf(file.title),
    favicon: getFileIcon(textOf(file.type) || textOf(file.fileExt)),
    customArgs: { imFileType },
  }
  return pageActions.openLink({ url, use: 'internalBrowser', ...(imFileType ? look : {}) })
}
