import { appConfig } from '#common/appConfig'
import type { MemberPickerSettings } from '#common/hostedPages'
import { type Fields, fieldsOf, textOf } from '#common/json'
import { vuexBridge } from '#common/vuexBridge'
import { isServiceAddress } from '#http/domains'
import { KWIMCache } from '#im/cache'
import { getForwardRecentSessions } from '#web/shared/forwarding/recentSessions'

type Session = ReturnType<typeof getForwardRecentSessions>[number]

const size = { width: 800, height: 500 }

const person = ({ id, digest, type, from }: Session) => {
  const {
    name,
    photo,
    type: kind,
    nameColor,
    rosterRemark,
    rosterType,
    spellName,
    workStatus,
    stick,
  } = fieldsOf(from)
  const peer = { id, name, photo, type: kind, nameColor, rosterRemark, rosterType, spellName, workStatus }
  return { id, digest, type, from: { ...peer, stick: stick ?? false } }
}

/** The larger picture has the same name otherwise. */
const largePhoto = (photo: unknown) => textOf(photo).replace(/^(.*)thumb/s, '$1big')

function group({ id, digest, type, from }: Session) {
  const {
    gid,
    groupType,
    groupTypeNum,
    maxUsers,
    name,
    numberOfMembers,
    photo,
    ytenantId,
    nameColor,
    stick,
    groupAssistant,
  } = fieldsOf(from)
  const known = { id, gid, groupType, groupTypeNum, maxUsers, name, numberOfMembers, ytenantId, nameColor }
  return {
    id,
    digest,
    type,
    from: {
      ...known,
      photo: largePhoto(photo),
      stick: groupAssistant ? false : (stick ?? false),
      groupAssistant: groupAssistant ?? false,
    },
  }
}

/** Records alone: cached ones refer to each other. */
function recentChats({ isRecentChatOnlyMember, isDeleteFileTransferAssistant }: MemberPickerSettings) {
  const sessions = getForwardRecentSessions(Boolean(isDeleteFileTransferAssistant))
  if (isRecentChatOnlyMember) return sessions.filter(({ type }) => type === 'chat').map(person)
  return sessions.map(session => (session.type === 'groupchat' ? group(session) : person(session)))
}

/** Whom the page asks for people, with the user's session. A page that opens the picker may say it, too. */
const domainOf = ({ domainUrl }: MemberPickerSettings) =>
  isServiceAddress(textOf(domainUrl)) ? domainUrl : appConfig.dovHost

/** What the picker's page starts with. The opener's settings go before the client's own. */
export async function getSelectMembersParams(
  settings: MemberPickerSettings,
  { showMessage }: { showMessage: boolean },
): Promise<Fields> {
  const groups = KWIMCache.getGroupManager()
  const [projectGroupList, normalGroupList] = await Promise.all([
    groups.getProjects(),
    groups.getCommonGroupList(),
  ])
  return {
    renderMode: showMessage ? 'container' : '',
    locale: vuexBridge.getLanguage().alias,
    includeZeq: 1,
    memberShowZeq: true,
    client: 'pc',
    // What the page keeps for the next time is his alone.
    memberId: vuexBridge.getLogonUser()?.member_id,
    isFoucsLeftSearch: true,
    minWidth: 600,
    minHeight: size.height,
    showPosition: { x: 0, y: 0 },
    resizable: false,
    draggable: false,
    glimraModalProps: { centered: true, ...size },
    projectGroupList,
    normalGroupList,
    // the page asks to be closed through it, also where its opener has nothing to undo
    onCancel() {},
    ...settings,
    domainUrl: domainOf(settings),
    ...(settings.tabKeys?.includes('recentChat') ? { recentChatList: recentChats(settings) } : {}),
  }
}
