import type { Router } from 'vue-router'
import { APP_MODULE_TYPE } from '#common/constants'
import { $eventbus } from '#common/eventbus'
import { type Fields, readFields, textOf } from '#common/json'
import { lang } from '#common/language'
import { logger } from '#common/logger'
import { pageActions } from '#common/pageActions'
import { vuexBridge } from '#common/vuexBridge'
import { getGroupInfoById } from '#http/callbacks/groups'
import { KWIMCache } from '#im/cache'
import { Toast, pageQuery } from '#web/base'
import { type NotificationMessage, givenNotification, markNotificationRead } from './notification'

const groupKinds = ['group_person_accept', 'group_invite_apply_noop', 'group_admin_join', 'group_owner_trans']
const schedules = '25'
const digestPage = '/main/im/EC/digitalAiAssistantDigest/0'

async function openGroup(groupNo: string) {
  const groups = KWIMCache.getGroupManager()
  const group = await groups.getGroupByGid(groupNo)
  const user = vuexBridge.getLogonUser()
  void getGroupInfoById({
    token: user?.token,
    sign: user?.sign,
    gid: group?.gid || groupNo,
    success(info) {
      const id = group?.id || textOf(info?.imGroupId)
      if (!group?.id) {
        logger.error({
          message: '通过gid获取group数据失败，原因可能是群数据更新时间是最新的，所以后台没有返回群的gid信息',
          extra: { from_id: groupNo },
        })
        if (!id) return void Toast(lang('群组信息尚未同步，请稍后再试'))
        groups.updateCache({ id })
      }
      void $eventbus.$emit('goToMessage', { id, type: 'groupchat', stick: true })
    },
    error: (failure: unknown) => {
      const { message, msg } = readFields(failure)
      Toast(textOf(message) || textOf(msg) || lang('网络环境差，请稍后再试。'))
    },
  })
}

function openSchedule(kind: string, source: Fields) {
  if (kind === 'calendar_share' || kind === 'calendar_share_accept') {
    return void $eventbus.$emit('switchTargetSchedule', {})
  }
  if (kind.startsWith('calendar_share_invite')) return
  if (kind === 'schedule_team') {
    const { jump, extParams } = readFields(source.scheduleNotifyParamDTO)
    if (!source.scheduleNotifyParamDTO) {
      return void $eventbus.$emit('switchTargetSchedule', { teamId: textOf(source.teamId) })
    }
    return void (jump && $eventbus.$emit('switchTargetSchedule', { extParams }))
  }
  void pageActions
    .openSchedulePage({ type: 'detail', id: source.sid, date: source.startTime })
    .catch(() => {})
}

function openDigest(source: Fields, router?: Router) {
  const isHere = String(source.tenantId) === vuexBridge.getTenantId()
  if (!isHere) return void Toast(textOf(source.toast))
  void router?.replace({ path: digestPage, query: pageQuery({ srcData: source }) })
}

function openByApp(message: NotificationMessage) {
  const { notify, httpUrl = '', from } = message
  if (!notify) return
  const { url = '', space } = notify
  const user = vuexBridge.getLogonUser()
  const isWeb = !url || /^https?:\/\//i.test(url)
  const options = {
    url: isWeb ? url : httpUrl || url,
    appId: notify.type,
    serviceCode: notify.serviceCode ?? '',
    spaceId: space?.id || notify.spaceId || textOf(user?.qz_id),
    tenantId: notify.tenant_id || space?.tenantId || user?.tenant_id,
    moduleType: APP_MODULE_TYPE.NOTIFY,
    // in a chat anybody can write one
    isOfCentre: Boolean(from && 'notifyType' in from && from.notifyType),
    onBeforeOpen: () => markNotificationRead(message),
  }
  void pageActions.launchApp(options).catch(() => {})
}

/** Opens what a notification is about: a group, the schedule, the assistant's digest, or the application that sent it. */
export function openNotification(message: NotificationMessage, router?: Router): void {
  const { type, appId, type_detail, typeDetail, from_id, fromId, srcData } = givenNotification(message)
  const kind = textOf(type_detail) || textOf(typeDetail)
  const source = readFields(srcData)
  const isOfSchedule = [type, appId, message.appId].map(textOf).includes(schedules)
  const isKnown = groupKinds.includes(kind) || isOfSchedule || kind === 'copilot'
  if (!isKnown) return openByApp(message)
  markNotificationRead(message)
  if (groupKinds.includes(kind)) return void openGroup(textOf(from_id) || textOf(fromId))
  if (isOfSchedule) return openSchedule(kind, source)
  openDigest(source, router)
}
