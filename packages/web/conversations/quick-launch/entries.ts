/*
 * Makes the entries of the quick launch menu out of plugins, either the service's or a built-in
 * set of three. The address of a plugin decides what a click does: a known scheme runs a built-in
 * action, and anything else is launched as an application. Each entry also carries when the menu
 * should close, and reports its use before it runs. Entries that do not work on the current system
 * are left out while the list is built.
 */
import { APP_MODULE_TYPE, AppScheme, MeetingInviteType, MeetingSource } from '#common/constants'
import { fieldsOf, textOf } from '#common/json'
import { logger } from '#common/logger'
import { pageActions } from '#common/pageActions'
import { reportNavUsage } from '#common/reportNavUsage'
import { bridge } from '#common/shell'
import { isError, serviceApi } from '#http'
import type { QuickPlugin } from '#http/common'
import { KWIMCache } from '#im/cache'
import { config, useUserStore } from '#web/base'
import { openAudioMeeting, openCreateSchedule, openVideoMeetingPage } from './quickActions'

/** When the menu goes after a click: at once, a little later, or when the pointer leaves it. */
type Closing = 'now' | 'soon' | 'onLeave'

/**
 * Holds all the menu needs: what to show, how to close and what to run. The plugin behind it stays
 * hidden in the closure of run.
 */
export interface QuickEntry {
  name: string
  icon: string
  closing: Closing
  run(): unknown
}

/**
 * Without usage nothing is reported, unless the scheme is one of those named by the service.
 * Leaving out isOnLinux means the action is offered there; only an explicit false hides it.
 */
interface BuiltinAction {
  usage?: [code: string, name: string]
  closing: Closing
  isOnLinux?: boolean
  run(): unknown
}

/** The company's assistants belong to every super group. Their kinds 1 and 10 answer for somebody. */
const assistants = () =>
  (KWIMCache.getRosterManager().aiAssist ?? []).map(({ memberId, logo, name, digitalId, assistantType }) => ({
    avatar: logo,
    isDigitalStaff: [1, 10].includes(Number(assistantType)) ? 2 : 1,
    isRequired: true,
    memberId,
    member_id: memberId,
    name,
    type: 'chat',
    vltUserId: digitalId,
  }))

function createGroup(isSuper = false) {
  const { photo, member_id: id = '', name, vlt_user_id: vltUserId } = useUserStore().userInfo
  // The same id goes under both spellings, as it does for the assistants, so that all preselected
  // members have one shape.
  const ids = { memberId: id, member_id: id, vltUserId }
  const own = { avatar: photo, isDigitalStaff: 0, isRequired: true, ...ids, name, type: 'chat' }
  return pageActions.openLaunchGroupChatDialog({
    isFirstSelectMems: true,
    selectedMemberArr: [own, ...(isSuper ? assistants() : [])],
    teamDialogAddition: isSuper ? { type: 'superGroup' } : undefined,
    autoEnter: true,
  })
}

/** The window for casts takes over who is signed in, and shows itself. */
function castScreen() {
  // The setting lives apart from the user info and is merged into what is sent, with false when it
  // was never set. Without a bridge nothing is sent.
  const { userInfo, userSetting } = useUserStore()
  const newMsgIgnoreInCasting = userSetting.newMsgIgnoreInCasting ?? false
  return bridge()?.dataSync.sendToCast('dataSync.webPageInfo', {
    userInfo: { ...userInfo, newMsgIgnoreInCasting },
  })
}

const chooseMeeting = (inviteType: number) =>
  pageActions.openMeetingChooser({ inviteType, source: MeetingSource.ADDBAR })

/**
 * Keyed by the address a plugin carries, so the lookup needs an exact match: a scheme with
 * anything appended would be launched as an application instead.
 */
const actions = new Map<string, BuiltinAction>([
  [
    AppScheme.launchSuperGroupChat,
    { usage: ['createSuperGroup', '创建超级群'], closing: 'onLeave', run: () => createGroup(true) },
  ],
  [
    AppScheme.launchGroupChat,
    { usage: ['createGroup', '创建群聊'], closing: 'onLeave', run: () => createGroup() },
  ],
  [
    AppScheme.addFriend,
    { usage: ['addFriends', '添加好友'], closing: 'onLeave', run: () => pageActions.openAddFriends() },
  ],
  [
    AppScheme.korvaneCast,
    { usage: ['korvaneCast', 'Korvane投屏'], closing: 'soon', isOnLinux: false, run: castScreen },
  ],
  [AppScheme.launchMeeting, { closing: 'now', run: () => chooseMeeting(MeetingInviteType.START_MEETING) }],
  [
    AppScheme.joinMeeting,
    {
      usage: ['joinMetting', '加入会议'],
      closing: 'now',
      isOnLinux: false,
      run: () => chooseMeeting(MeetingInviteType.JOIN_MEETING),
    },
  ],
  [
    AppScheme.buildSchedule,
    { usage: ['buildSchedule', '新建日程'], closing: 'soon', run: () => openCreateSchedule() },
  ],
  [AppScheme.reserveMeeting, { closing: 'now', run: openVideoMeetingPage }],
  [AppScheme.startFlashNote, { closing: 'now', run: openAudioMeeting }],
])

/** Applications, and pages of the service, report what they are by themselves. */
const namedByService = new Set<string>([AppScheme.reserveMeeting, AppScheme.startFlashNote])

/**
 * The app detail counts as obtained only when there is an address to open.
 */
const openPlugin = ({ pcUrl, serviceCode, appType, pcOpenType }: QuickPlugin) =>
  pageActions.launchApp({
    moduleType: APP_MODULE_TYPE.UNIVERSAL,
    url: pcUrl,
    serviceCode,
    tenantId: useUserStore().userInfo.tenant_id,
    appParams: {
      isObtainedAppDetail: Boolean(pcUrl),
      app: { appType, pcUrl, pcOpenType, id: serviceCode },
    },
  })

/**
 * The code createGroup, for example, is reported as quick_lunch_createGroup.
 */
const report = ([code, name]: [string, string]) => reportNavUsage(`quick_lunch_${code}`, name)

/**
 * Gives undefined for an entry this system cannot run; callers turn that into an empty array,
 * which flatMap drops without disturbing the order.
 */
function entryOf(plugin: QuickPlugin): QuickEntry | undefined {
  const { name, icon, pcUrl, serviceCode } = plugin
  const action = actions.get(pcUrl)
  if (action?.isOnLinux === false && config.platform.isLinux) return
  const own: [string, string] = [serviceCode, name]
  // Three cases: a plain application or a scheme named by the service reports its own service code
  // and name; another built-in action reports its fixed usage; and launchMeeting, which has none,
  // reports nothing.
  const usage = action && !namedByService.has(pcUrl) ? action.usage : own
  return {
    name,
    icon,
    closing: action?.closing ?? 'now',
    run() {
      if (usage) report(usage)
      return action ? action.run() : openPlugin(plugin)
    },
  }
}

/**
 * The empty fields do no harm for the default entries: all three have a built-in action with its
 * own usage, so neither the service code nor the application type is read for them.
 */
const plugin = (name: string, icon: string, pcUrl: string): QuickPlugin => ({
  name,
  icon,
  pcUrl,
  serviceCode: '',
  appType: '',
  pcOpenType: '',
})

/** What everybody may do, whatever the service says. */
export const defaultEntries = (): QuickEntry[] =>
  [
    plugin('发起群聊', 'icon-users', AppScheme.launchGroupChat),
    plugin('添加好友', 'icon-user-plus', AppScheme.addFriend),
    plugin('新建日程', 'icon-talk_date_normal', AppScheme.buildSchedule),
  ].flatMap(one => entryOf(one) ?? [])

/** What the company lets its members launch from here. */
export async function loadEntries(): Promise<QuickEntry[] | undefined> {
  // A failure gives undefined and a log entry, while an allowed but empty list gives an empty
  // array, so the caller can tell the two apart.
  const reply = await serviceApi.common.getPluginList()
  if (isError(reply) || !Array.isArray(reply)) {
    return void logger.error({ message: '获取插件列表失败', extra: { reply } })
  }
  // The address and icon are made text first, because entryOf uses the address as a lookup key.
  return reply
    .map(one => ({ ...one, pcUrl: textOf(fieldsOf(one).pcUrl), icon: textOf(fieldsOf(one).icon) }))
    .flatMap(one => entryOf(one) ?? [])
}
