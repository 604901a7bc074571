import { roomOf } from '#common/ids'
import { flagIn, givenFields, numberIn, textOf } from '#common/json'
import { logger } from '#common/logger'
import type { Push } from '#im/client'
import { KWIMCache } from '../../cache'
import type { Announcement } from '../../types'
import { type PushHandler, type PushHandlers, hasAttributes, idIn, textsIn } from './handler'

const groups = () => KWIMCache.getGroupManager()
const page = () => KWIMCache.callbacks
const store = (group: Parameters<typeof KWIMCache.database.digest.updateGroupInfo>[0]) =>
  void KWIMCache.database.digest.updateGroupInfo(group)

/** Members become administrators of the group, or are none any longer. */
const changeAdmins =
  (affiliation: 'admin' | 'member'): PushHandler =>
  push => {
    const adminIds = textsIn(push.attributes.userJids)
    if (!adminIds.length) return
    const id = roomOf(push)
    const assignAdminTime = numberIn(push.attributes.assignAdminTime)
    groups().updateCache({ id })
    if (affiliation === 'admin') {
      const success = page().onAssignAdmin
      groups().setAdmins({ id, adminIds, assignAdminTime, success: group => success?.(group, push) })
    } else {
      const success = page().onCancelAdmin
      groups().cancelAdmins({ id, adminIds, success: group => success?.(group, push) })
    }
    void KWIMCache.database.digest.updateMemberAffiliation({
      id: adminIds,
      groupId: id,
      affiliation,
      assignAdminTime,
    })
  }

const handlers: PushHandlers = {
  assignAdmin: changeAdmins('admin'),
  cancelAdmin: changeAdmins('member'),

  /** Whether the members are hidden from each other. */
  setMucPrivate({ type, from, attributes }) {
    if (type !== 'groupchat' || typeof from === 'string' || !from.room || attributes.private == null) return
    const roomSetting = { isPrivate: attributes.private }
    store({ id: from.room, roomSetting: JSON.stringify(roomSetting) })
    groups().updateCache({ id: from.room, roomSetting })
  },

  /** Whether a person answers the customers. */
  intelligentCustomer(push) {
    const [id, manualCustomer] = [roomOf(push), textOf(push.attributes.manualCustomer)]
    if (!manualCustomer) return
    store({ id, manualCustomer })
    groups().updateCache({ id, manualCustomer })
  },

  setSafeModel(push) {
    const [id, safeModel] = [roomOf(push), flagIn(push.attributes.safeModel)]
    if (safeModel === undefined) return
    const group = groups().updateCache({ id, strong: true, safeModel })
    store({ id, safeModel: Number(safeModel) })
    if (group) page().onSafeModelChanged?.(group, push)
  },

  setMemberNick({ from, attributes }) {
    if (typeof from === 'string' || !from.room || !from.roster) return
    const { room: groupId, roster: id } = from
    const nickname = textOf(attributes.nickname)
    const member = { id, nickname, isEmptyNick: !nickname }
    groups().updateCache({ id: groupId, strong: true, members: [member] })
    void KWIMCache.database.digest.updateMemberInfo({ groupId, id, nickname })
  },

  /** A robot has joined. */
  addNoneUser(push) {
    const { noneUserid, photo, nickname } = push.attributes
    const [id, robotUserId] = [roomOf(push), idIn(noneUserid)]
    if (!robotUserId) return
    const group = groups().get(id)
    if (group) {
      const robotNum = group.robotNum + 1
      const numberOfMembers = group.numberOfMembers + 1
      const robot = { id: robotUserId, photo: textOf(photo), name: textOf(nickname) }
      groups().updateCache({ id, strong: true, robotNum, numberOfMembers, members: [robot] })
      store({ id, robotNum, numberOfMembers })
      page().onRobotChange?.({ groupId: id, robotUserId, add: true })
    } else logger.info({ message: '添加群机器人报文, 本地未查找到此群', extra: { id } })
    page().onGetGroupInfoByImGroupId?.([id])
  },

  /** A robot has left. */
  removeNoneUser(push) {
    if (!hasAttributes(push)) return
    const [id, robotUserId] = [roomOf(push), idIn(push.attributes.userid)]
    const group = groups().get(id)
    if (!group) return logger.info({ message: '删除群机器人报文, 本地未查找到此群', extra: { id } })
    const robotNum = Math.max(group.robotNum - 1, 0)
    const numberOfMembers = Math.max(group.numberOfMembers - 1, 0)
    // Taking a member out of the list counts it out, too.
    const change = robotUserId ? { removeMember: { id: robotUserId } } : { numberOfMembers }
    groups().updateCache({ id, strong: true, robotNum, ...change })
    store({ id, robotNum, numberOfMembers })
    page().onRobotChange?.({ groupId: id, robotUserId, add: false })
  },

  modifyAnnouncement(push) {
    const id = roomOf(push)
    const { content, creator, ts, showTop, operateUser } = push.attributes
    if (!hasAttributes(push)) return
    groups().updateCache({ id, strong: true, announcement: push.attributes as Announcement })
    page().onCloseGroupAnnouncement?.(!showTop, id)
    const stored = { announceContent: content, announceCreator: creator, announceTs: ts, operateUser }
    store({ id, ...givenFields(stored), showTop: Number(Boolean(showTop)) })
  },
}

/** What a push says of its group. */
export const groupPushes: PushHandlers = Object.fromEntries(
  Object.entries<PushHandler>(handlers).map(([category, handle]) => [
    category,
    (push: Push) => {
      groups().changes.note(roomOf(push))
      return handle(push)
    },
  ]),
)
