import { type Fields, fieldsOf, numberIn, textOf } from '#common/json'
import { lang } from '#common/language'
import { pageActions } from '#common/pageActions'
import { vuexBridge } from '#common/vuexBridge'
import { getFileUserAuth } from '#http/callbacks/cloudFiles'
import { cleanCacheConfirm } from '#web/base'

/** Opens the editor for those to whom the company gives it at all. What the file itself allows is asked there. */
export async function editSharedFile(file: Fields): Promise<void> {
  const { token: accessToken, member_id: memberId } = vuexBridge.getLogonUser() ?? {}
  const rights = await getFileUserAuth({
    accessToken,
    memberId,
    fid: textOf(file.fid),
    entityType: numberIn(file.entityType),
    qz_id: textOf(file.qzId),
    shareDomainUrl: textOf(file.shareDomainUrl),
    business_tenant_id: textOf(file.businessTenantId),
  })
  const { wpsAuth, fileAcl } = fieldsOf(rights)
  if (wpsAuth !== false || fieldsOf(fileAcl).preview === false) return pageActions.openOnlineEdit(file)
  cleanCacheConfirm({
    title: lang('提示'),
    message: lang('您当前无在线编辑许可，如有需要请联系管理员以获取编辑许可授权。'),
  })
}
