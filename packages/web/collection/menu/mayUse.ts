import { favType } from '#common/constants'
import { fieldsOf, textOf } from '#common/json'
import { lang } from '#common/language'
import { pageActions } from '#common/pageActions'
import { cleanCacheConfirm } from '#web/base'
import { type Favourite, getSpaceId } from '../favourite'
import { filesOf } from '../record'

/** Whether the file service lets the files of a favourite go; the user is told when not. Of a chat record all must. */
export async function mayUse(favourite: Favourite, action: '转发' | '下载'): Promise<boolean> {
  const { kind, content, entityType } = favourite
  const isFile = kind === String(favType.file)
  if (!isFile && kind !== String(favType.merge)) return true
  const request = { action, qz_id: getSpaceId(favourite), entityType, showAlert: isFile }
  try {
    const toValidateData = isFile ? content : filesOf(favourite)
    await pageActions.validateFilesForAction({ ...request, toValidateData })
    return true
  } catch (refusal) {
    const reason = textOf(fieldsOf(fieldsOf(refusal).permissionInfo).fullDenyMsg)
    if (reason) cleanCacheConfirm({ title: lang('提示'), message: lang(reason), noCancel: true })
    return false
  }
}
