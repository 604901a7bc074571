import type { Callbacks, KWIMChat } from '#im/client'
import { KWIMCache } from '../cache'
import { dropConversation } from '../digests/removal'
import type { GroupUpdate } from '../types'
import { ask } from './ask'
import { type IMGroup, memberKey } from './group'
import type { GroupChanges, GroupRequest } from './records'

type Right = (group: IMGroup) => boolean

const anyone: Right = () => true
const owner: Right = group => group.isMyselfOwner()
const manager: Right = group => group.isManagedByMyself()

const groups = () => KWIMCache.getGroupManager()

const merge = (group: IMGroup, update: GroupUpdate) =>
  groups().updateCache({ ...update, id: group.id, strong: true }) ?? group

/**
 * Something that the user does to a group. Whoever may not do it is told at once; else the service is asked. What its
 * reply changes, and what `success` hears, says `apply`.
 */
const change =
  <Options extends GroupRequest, Result>(
    request: keyof KWIMChat,
    may: (group: IMGroup, options: Options) => boolean,
    apply: (group: IMGroup, reply: GroupUpdate, options: Options) => Result,
  ) =>
  (options: Options & Callbacks<Result>): void => {
    const group = groups().get(options.to || options.id || '')
    if (!group || !may(group, options)) return options.error?.()
    ask<GroupUpdate>(request, options, { to: group.id }, (reply = {}) => {
      groups().changes.note(group.id)
      const result = apply(group, reply, options)
      options.success?.(result)
    })
  }

/** Also whoever leaves a group is told that he is out of it, often before he has his answer. */
const ending =
  (end: GroupChanges['dismissChatGroup']): typeof end =>
  options => {
    const group = groups().get(options.to || options.id || '')
    if (group) group.isLeaving = true
    end({
      ...options,
      error(...reason) {
        if (group) group.isLeaving = false
        options.error?.(...reason)
      },
    })
  }

/** The group is no longer one of the user's. */
function leave(group: IMGroup, message: string): string {
  const { id } = group
  groups().removeCache(id)
  // Its chat may still be open: reading it there would put it back into the list.
  dropConversation(id, 'groupchat', message)
  void KWIMCache.getMessageManager().forgetUnsentOf(id)
  KWIMCache.callbacks.onRemoveDigest?.({ id, type: 'groupchat' })
  return id
}

/** Somebody else may have published before the answer came. */
const announced = (group: IMGroup, reply: GroupUpdate) =>
  merge(group, (reply.ts ?? Infinity) < (group.announcement?.ts ?? 0) ? {} : { announcement: reply })

export const groupChanges = (): GroupChanges => ({
  createChatGroup(options) {
    const { members = [], name, success, error } = options
    if (!members.length && !name) return error?.()
    ask<GroupUpdate>('createChatGroup', options, { members }, reply => {
      const group = groups().updateCache({ ...reply, strong: true, loadedInfo: true })
      if (group) success?.(group)
      else error?.()
    })
  },

  joinChatGroup(options) {
    const { id, success, error } = options
    if (!id) return error?.()
    const known = groups().get(id)
    if (known) return success?.(known)
    ask<GroupUpdate>('joinChatGroup', options, {}, reply => {
      const group = groups().updateCache({ id: reply?.id || id })
      if (group) success?.(group)
    })
  },

  transferChatGroup: change(
    'transferChatGroup',
    (group, { newOwner }) => owner(group) && Boolean(group.get(newOwner)),
    (group, reply, { newOwner }) => {
      const member = group.get(newOwner)
      if (reply.members) return merge(group, reply)
      // Or the group would have two.
      for (const former of [group.owner, group.get(group.owner?.id ?? '')]) {
        if (former) former.affiliation = 'member'
      }
      if (member) Object.assign(group, { owner: Object.assign(member, { affiliation: 'owner' }) })
      group.administrator?.remove(newOwner)
      KWIMCache.changed(group)
      return merge(group, {})
    },
  ),

  dismissChatGroup: ending(change('dismissChatGroup', owner, group => leave(group, '删除摘要入口 群解散'))),

  exitChatGroup: ending(
    change('exitChatGroup', anyone, group => {
      // the others may have fetched him back before the answer came
      const now = groups().get(group.id)
      if (now && now !== group) return group.id
      const id = leave(group, '删除摘要入口 退出群聊')
      const { digest } = KWIMCache.database
      KWIMCache.getMessageManager().deleteMsgById(id)
      void digest.deleteGroupById({ id }, 'exitChatGroup')
      void digest.deleteGroupMembers({ groupId: id })
      return id
    }),
  ),

  modifyChatGroupInfo: change('modifyChatGroupInfo', manager, (group, reply, { name }) =>
    merge(group, { ...reply, name, loadedInfo: true }),
  ),

  modifyGroupNickName: change('modifyGroupNickName', anyone, (_group, _reply, { nickName }) => nickName),

  assignmentAdministrator: change('assignmentAdministrator', owner, (_group, _reply, options) => options),
  cancelAdministrator: change('cancelAdministrator', owner, (_group, _reply, options) => options),

  kickGroupMember(options) {
    const hasChanged = groups().changes.begin()
    const kick: GroupChanges['kickGroupMember'] = change(
      'kickGroupMember',
      manager,
      (group, reply, { member }) => {
        // he may have been taken in again before the answer came
        if (hasChanged(memberKey(group.id, member)) && group.get(member)) return group
        const { members, numberOfMembers } = reply
        if (members) group.clearMemberCache()
        group.removeMember(member)
        void KWIMCache.database.digest.deleteMemberById({ groupId: group.id, memberId: member })
        return merge(group, { members, numberOfMembers })
      },
    )
    kick(options)
  },

  // The announcement itself comes with a push.
  setGroupAnnouncement: change('setGroupAnnouncement', manager, merge),
  topPublishAnnounce: change('topPublishAnnounce', manager, merge),
  topAnnounce: change('topAnnounce', manager, merge),
  cancelTopAnnounce: change('cancelTopAnnounce', manager, merge),
  delAnnounce: change('delAnnounce', manager, (group, _reply, { announceId }) => {
    const isCurrent = !announceId || announceId === group.announcement?.announceId
    return isCurrent ? merge(group, { announcement: { content: '' } }) : group
  }),
  addAnnounce: change('addAnnounce', manager, announced),
  updAnnounce: change('updAnnounce', manager, announced),
  queryAnnouncePage: change('queryAnnouncePage', anyone, (_group, reply) => reply),

  getQRCodeCode(options) {
    const { groupid: mucid, success, error } = options
    if (!groups().get(mucid)) return error?.()
    ask('getQRCodeCode', options, { mucid }, reply => success?.(reply))
  },

  setAdmins({ id, to, adminIds, assignAdminTime, success, error }) {
    const group = groups().get(id || to || '')
    if (!group || !Array.isArray(adminIds)) return error?.()
    group.setAdmins(adminIds, assignAdminTime)
    success?.(group)
  },

  cancelAdmins({ id, to, adminIds, success, error }) {
    const group = groups().get(id || to || '')
    if (!group || !Array.isArray(adminIds)) return error?.()
    group.cancelAdmins(adminIds)
    success?.(group)
  },
})
