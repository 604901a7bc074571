import type { Router } from 'vue-router'
import { appConfig } from '#common/appConfig'
import { APP_MODULE_TYPE, DigestFilter, MeetingInviteType, ServiceCode } from '#common/constants'
import { $eventbus } from '#common/eventbus'
import { type Fields, textOf } from '#common/json'
import { logger } from '#common/logger'
import { pageActions } from '#common/pageActions'
import { isServiceNotInNav } from '#common/servicesInNav'
import { reportUsage } from '#common/shell'
import { vuexBridge } from '#common/vuexBridge'
import { isError } from '#http'
import { withQuery } from '#http/address'
import { getServiceInfo } from '#http/callbacks/applications'
import { KWIMCache } from '#im/cache'
import { IMTodoDigest } from '#im/cache/digests/todoDigest'
import { Toast } from '#web/base'
import { assistantOpenType, openForAssistant } from '#web/shared/openForAssistant'
import { servicePages } from '#web/shared/servicePages'
import { chatsToSumUp, fetchUnreadDigest, unreadSessionOf } from '#web/shared/unreadDigest'

const digests = () => KWIMCache.getDigestManager()

const user = () => vuexBridge.getLogonUser() ?? {}

const centres = { 1: 'todo_digest', 2: 'notify_app', 3: 'notify_alarm' } as const

/** Says `false` when there is no such application; the user has read it then. */
export async function openApp({ serviceCode: code, url, pcOpenType }: Fields) {
  const serviceCode = textOf(code)
  if (serviceCode === ServiceCode.VIDEO_MEETING) return openMeeting()
  if (serviceCode === ServiceCode.CAST) return pageActions.startBjCast({})
  if (!serviceCode) {
    // also within a whole address, unlike on the cards of agents
    const address = textOf(url).replace('${domain.url}', appConfig.dovHost)
    return url ? openForAssistant({ url: address, pcOpenType }) : undefined
  }
  const { token } = user()
  const tenantId = vuexBridge.getTenantId()
  const app = await getServiceInfo({ serviceCode, token, tenantId })
  if (isError(app)) {
    Toast(app.response.message)
    return false
  }
  const { pcUrl, id, appType } = app as Fields
  return pageActions.launchApp({
    url: textOf(pcUrl),
    appId: textOf(id),
    serviceCode,
    spaceId: user().qz_id,
    tenantId,
    moduleType: APP_MODULE_TYPE.UNIVERSAL,
    appParams: {
      app: { appType, pcUrl, pcOpenType, id: serviceCode },
      openType: pcOpenType,
      isObtainedAppDetail: true,
    },
  })
}

function openMeeting() {
  reportUsage({ dtxt: 'korvane_settings_tool_videoMeeting' })
  return pageActions.openMeetingChooser({ inviteType: MeetingInviteType.START_MEETING })
}

async function getUnreadMsgList({ chatList: given }: Fields) {
  if (!Array.isArray(given)) return void logger.warn({ message: 'copilot获取未读消息数据异常' })
  const chats = chatsToSumUp(given)
  if (!chats.length) return {}
  try {
    return await fetchUnreadDigest(
      chats,
      chats.flatMap(chat => unreadSessionOf(chat) ?? []),
    )
  } catch (error) {
    logger.error({ message: 'copilot批量获取未读消息异常', extra: { error } })
    return {}
  }
}

async function openSchedule({ pcOpenType, sid, date }: Fields, router: Router) {
  if (isServiceNotInNav(ServiceCode.SCHEDULE) || pcOpenType) {
    const url = withQuery(servicePages.schedule, {
      token: user().token,
      locale: vuexBridge.getLanguage().alias,
      timesp: Date.now(),
      type: 'BUILD_SCHEDULE',
    })
    const openType = Number(pcOpenType) === 1 ? undefined : assistantOpenType.builtInBrowser
    return openForAssistant({ url, pcOpenType: openType })
  }
  if (sid) return pageActions.openSchedulePage({ type: 'detail', id: sid, ...(date ? { date } : {}) })
  await router.replace({ path: '/main/schedule', query: { url: '/main/schedule' } })
}

async function switchTab({ tab }: Fields, router: Router) {
  if (Number(tab) === 4) return void $eventbus.$emit('switchBtmTab', DigestFilter.UNREAD, undefined, true)
  const entry = digests().get(centres[Number(tab) as keyof typeof centres] ?? '')
  if (entry) await router.push(`/main/im/${entry.id}/${entry.type}/0`)
}

/** What the assistant's page asks the client for, and what it is answered. */
export const copilotCommands: Partial<Record<string, (data: Fields, router: Router) => unknown>> = {
  getUnreadNum: () => ({ unreadNum: digests().getUnreadListNum() || 0 }),
  getMsgCenterInfo() {
    const todos = digests().getTodoDigest()
    const unreadNum = (id: string) => digests().get(id)?.unreadNum ?? 0
    return {
      todo: { todoCount: todos instanceof IMTodoDigest ? todos.todoCount : 0 },
      notify: { notifyUnreadNum: unreadNum('notify_app') },
      alert: { alertUnreadNum: unreadNum('notify_alarm') },
    }
  },
  accessChat({ businessId, businessType }) {
    if (!businessId || !businessType) return
    logger.info({ message: 'copilot进入会话', extra: { businessId, businessType } })
    $eventbus.$emit('goToMessage', { id: textOf(businessId), type: textOf(businessType) })
  },
  getUnreadMsgList,
  switchTab,
  openApp,
  openShortcut() {},
  openNotifications: () => openForAssistant({ url: servicePages.announcements }),
  openApproval: () => openForAssistant({ url: servicePages.approvals, isApplication: true }),
  openVideoMeeting: openMeeting,
  openSchedule,
}

/** The answer; a failure has been told. */
export async function runCopilotCommand(event: string, data: Fields, router: Router): Promise<unknown> {
  try {
    const answer = await copilotCommands[event]?.(data, router)
    return typeof answer === 'object' ? answer : undefined
  } catch (error) {
    logger.warn({ message: 'copilot命令执行失败', extra: { event, error } })
    return undefined
  }
}
