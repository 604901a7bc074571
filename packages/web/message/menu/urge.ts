/*
 * Lets the user urge others to read a message, after asking the service what is allowed. The steps
 * run from the paying tenant to the user's permissions, then for a private chat to whether the
 * other person can be reached, and end in the event that opens the dialog. Service failures are
 * passed along as values, so each result must go through isError before it is used.
 */
import { $eventbus } from '#common/eventbus'
import { lang } from '#common/language'
import { logger } from '#common/logger'
import { vuexBridge } from '#common/vuexBridge'
import { isError, serviceApi } from '#http'
import { IMGroup } from '#im/cache/groups/group'
import type { IMMessage } from '#im/cache/messages/message'
import { Toast } from '#web/base'
import { tellReason } from '#web/shared/reasonOf'

const PERSONAL = 2

/** The company that pays for urging. */
function tenantOf({ from }: IMMessage, entityType?: number) {
  const hasCompany = from instanceof IMGroup && (from.isCoopGroup() || from.isTenantGroup())
  // A company group settles the matter even if no tenant is found; there is no falling back to the
  // user's own.
  if (hasCompany) return from.ytenantId || from.space?.tenantId
  return entityType === PERSONAL ? vuexBridge.getTenantId() : undefined
}

/** In which ways the user may urge others. */
async function permissions(message: IMMessage, entityType?: number) {
  const tenantId = tenantOf(message, entityType)
  const vltUserId = vuexBridge.getLogonUser()?.vlt_user_id
  // Without a tenant or user id nothing is asked, and urge treats the undefined result as no
  // permission.
  if (!tenantId || !vltUserId) return
  const result = await serviceApi.ding.hasUrgentMessagePermission({ tenantId, vltUserId })
  if (isError(result)) {
    logger.error({ message: '查询Ding一下权限失败', extra: { res: result } })
    return result
  }
  return {
    hasUrgentMsgPermiss: Boolean(result.urgentFlag),
    hasUrgentSMSPermiss: Boolean(result.messageFlag),
    hasUrgentPhoneCallPermiss: Boolean(result.phoneFlag),
  }
}

async function canReach(memberId: string) {
  const result = await serviceApi.ding.canReceiveUrgentMessage({ memberIdList: [memberId] }, {})
  // Three outcomes: true, false or the error itself. A member who is missing from the answer
  // counts as not reachable.
  if (!isError(result)) return result[memberId] === true
  logger.error({ message: '查询对方被ding失败', extra: { res: result } })
  return result
}

/** Chooses whom to urge to read a message, and how. */
export async function urge(message: IMMessage, entityType?: number) {
  const urgentPermissOpt = await permissions(message, entityType)
  // a request that fails refuses nothing
  if (isError(urgentPermissOpt)) return tellReason(urgentPermissOpt)
  // Only the flag for messages decides here; the other two travel on to the dialog.
  if (!urgentPermissOpt?.hasUrgentMsgPermiss) return void Toast(lang('您无权限对其他用户发起消息加急'))
  const { id: messageId, sessionVersion, type, opposite } = message
  const entityId = opposite?.id ?? ''
  const target = { messageId, sessionVersion, entityId, urgentPermissOpt }
  // In a group nobody is checked or chosen beforehand, so the event carries no default.
  if (type === 'groupchat') return void $eventbus.$emit('openDingDialog', true, { ...target, type })
  if (type !== 'chat') return
  const isReachable = await canReach(entityId)
  // Has to come before the test below: an error is an object and truthy, so it would pass for
  // reachable.
  if (isError(isReachable)) return tellReason(isReachable)
  if (!isReachable) return void Toast(lang('您无权限对该用户发起消息加急'))
  $eventbus.$emit('openDingDialog', true, { ...target, type, default: [entityId] })
}
