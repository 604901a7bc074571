import { appConfig } from '#common/appConfig'
import { $eventbus } from '#common/eventbus'
import { logger } from '#common/logger'
import { pageActions } from '#common/pageActions'
import { vuexBridge } from '#common/vuexBridge'
import { getDomainByTenantId, getDomainUrl, tenantDataCenterUrl } from '#http/domains'
import { getSsoUrl } from '#http/ssoUrl'
import { IMGroup } from '#im/cache/groups/group'
import { useMainStore } from '#web/base'
import { invitedFrom } from '#web/shared/invitedFrom'
import { meetingIn } from '#web/shared/meetingPlace'
import type { OpenConversation } from '#web/message/writing/records'
import { type ShortcutCommand, nameOf } from './commands'

/** What the pane does for a command. */
export interface CommandHost {
  openPanel: (name: 'showSettings' | 'showChatRecord') => void
  openGroupApp: (command: ShortcutCommand) => void
}

type Run = (place: OpenConversation, command: ShortcutCommand, host: CommandHost) => unknown

const userSpace = () => vuexBridge.getLogonUser()?.qz_id ?? ''
const spaceOf = ({ entity }: OpenConversation) =>
  (entity instanceof IMGroup && entity.getSpaceId()) || userSpace()

/** The panel that opens does what the link says, and takes it away. */
const withPending =
  (open: (host: CommandHost) => unknown): Run =>
  (_place, { pcLink }, host) => {
    useMainStore().update_shortcut_command(pcLink)
    open(host)
  }

const startMeeting = (place: OpenConversation) =>
  pageActions.startVideoMeeting({ tenantId: vuexBridge.getTenantId(), ...meetingIn(place) })

/** With everybody in the group. */
async function createSchedule({ entity }: OpenConversation) {
  if (!(entity instanceof IMGroup)) return pageActions.openCreateSchedule({ title: '' })
  const selectedMumbers = await invitedFrom(entity)
  const { id: imGroupId, name: groupName } = entity
  return pageActions.openCreateSchedule({
    title: '',
    imGroupId,
    groupName,
    gid: entity.getGid(),
    selectedMumbers,
  })
}

function createTask(place: OpenConversation) {
  const { entity, type } = place
  const isGroup = type === 'groupchat'
  const taskData = {
    desc: [],
    lang: vuexBridge.getLanguage().alias,
    image: '',
    from: isGroup ? entity?.name : vuexBridge.getLogonUser()?.name,
    fromType: Number(isGroup),
    applyId: '',
    file: [],
  }
  return pageActions.messageToTask({ messages: [], qzId: spaceOf(place), taskData })
}

const openGroupApp: Run = (_place, command, host) => host.openGroupApp(command)

const functions: Partial<Record<string, Run>> = {
  'drumlet://join': withPending(host => host.openPanel('showSettings')),
  'drumlet://search': withPending(host => host.openPanel('showChatRecord')),
  'drumlet://groupNotice': withPending(() => $eventbus.$emit('openGroupAnnouncement')),
  'drumlet://liveMeet': startMeeting,
  'drumlet://korvaneCast': () => pageActions.startBjCast({}),
  'drumlet://groupTask': openGroupApp,
  'drumlet://groupReport': openGroupApp,
  'drumlet://schedule': createSchedule,
  'drumlet://createTask': createTask,
}

const SECOND_KIND = 3
const leave = 'hrtm_leave_apply_card'
const domainMark = '${domain.url}'

/** The page of the leave application is told where it was asked for. */
function leaveAddress({ id, type }: OpenConversation, command: ShortcutCommand): string {
  const chatType = type === 'chat' ? 'chat' : 'groupchat'
  const query = new URLSearchParams({
    scene: 'tolva_pc_leave_ai',
    chatId: id,
    chatType,
    webviewCode: `${nameOf(command)}_${id}`,
    apptype: 'rzk',
  })
  return `${command.pcLink}&${query}`
}

/** Nothing when the tenant has no data centre for it. */
function hostOf(address: string, tenantId: string): string | undefined {
  if (!address.includes(leave)) return appConfig.dovHost
  return /[?&]domainKey=/.test(address) ? getDomainByTenantId(tenantId) || getDomainUrl() : undefined
}

async function openPage(place: OpenConversation, command: ShortcutCommand): Promise<void> {
  const isLeave = command.pcAppType === SECOND_KIND && command.pcLink.includes(leave)
  const given = isLeave ? leaveAddress(place, command) : command.pcLink
  const tenantId = vuexBridge.getTenantIdBySpaceId(spaceOf(place)) || vuexBridge.getTenantId() || ''
  let url = given
  if (!/^https?:/i.test(given)) {
    const host = hostOf(given, tenantId)
    if (!host) return logger.error({ message: '未正常获取到人力请假单域名', extra: { tenantId } })
    url = given.replace(domainMark, host)
  }
  await pageActions.openLink({
    url: await getSsoUrl({ url: tenantDataCenterUrl(url, tenantId), tenantId }),
    partition: `persist:${tenantId}`,
    use: 'internalBrowser',
    safeCheck: true,
  })
}

const isPage = ({ pcAppType }: ShortcutCommand) => pcAppType === 1 || pcAppType === SECOND_KIND

/** Does what a command stands for, in the conversation that it was chosen in. */
export async function runCommand(
  place: OpenConversation,
  command: ShortcutCommand,
  host: CommandHost,
): Promise<void> {
  const { robotId, pcAppType, pcLink } = command
  if (robotId) {
    const robot = { robotId, name: nameOf(command) }
    return void $eventbus.$emit('openRobot', { robot, sceneOfVpa: 'robot_ai' })
  }
  try {
    if (isPage(command)) await openPage(place, command)
    else if (pcAppType === 0) await functions[pcLink]?.(place, command, host)
  } catch (error) {
    logger.warn({ message: '快捷指令执行失败', extra: { pcLink, error } })
  }
}
