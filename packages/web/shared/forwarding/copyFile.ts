import type { ForwardTarget } from '#common/actions/forwarding'
import { fieldsOf, textOf } from '#common/json'
import { pageActions } from '#common/pageActions'
import { vuexBridge } from '#common/vuexBridge'
import type { FileCopy } from '#im/cache/messages/records'

/** The file service makes a copy for each conversation, so that its members may open it. A refusal rejects. */
export async function copyFile(file: unknown, target: ForwardTarget, source?: object): Promise<FileCopy> {
  const fileEdit = Boolean(vuexBridge.getLogonUser()?.permission)
  const fid = textOf(fieldsOf(file).fid)
  if (!fid) return { fileEdit }
  const { fromFidData } = await pageActions.forwardFile({ target, source, fids: [fid] })
  const copy = fromFidData?.[fid]
  if (!copy) return { fileEdit }
  const { fid: newFid, filepath: newPath, filesize: newSize, filename: name, fileext } = copy
  return { newFid, newPath, newSize, name, fileext, fileEdit }
}
