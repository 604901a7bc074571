/*
 * Lists a member's groups and their members, and changes group settings, administrators and
 * nicknames. Handlers resolve the address to an id and the token to a reader, then let
 * `groupActions` check the right. Simple settings are built by `setting`, which stores a change
 * and sends the members either a push of its own kind or a general update. The announcement routes
 * are merged into the same table.
 */
import type { Call } from '../../http/call'
import type { Routes } from '../../http/routes'
import type { GroupSettings } from '../../im/groups'
import { announcementRoutes } from './announcements'
import { readerOf } from './guard'

/**
 * How many members a group's record may carry; a missing, zero or unreadable limit becomes 20.
 */
const limitOf = (call: Call) => Number(call.text('membersLimit')) || 20

const idIn = (call: Call, name: string) => call.backend.messenger.addresses.id(call.text(name))

/** Changes settings of a group as one of its administrators, and tells its members by a push. */
function setting(
  change: (call: Call) => GroupSettings,
  push?: (settings: GroupSettings) => [category: string, attributes: object],
) {
  return (call: Call) => {
    const { messenger, groupActions } = call.backend
    const id = idIn(call, 'id')
    const reader = readerOf(call)
    groupActions.require(id, reader, 'admin')
    // `change` runs after the check, so the black list is read for administrators only. The push
    // is then built from the stored settings, not from the request.
    const group = messenger.groups.changeSettings(id, change(call))
    const news = push?.(group.settings)
    // A setting without its own push, such as a ban on speaking, is told as a 'modify' of the
    // group.
    if (news) groupActions.push(id, reader, ...news)
    else groupActions.tellUpdate(group, 'modify', reader, [])
    // The reply names the same value twice, as `isPrivate` and `private`, whichever setting was
    // changed.
    return { isPrivate: group.settings.isPrivate, private: group.settings.isPrivate }
  }
}

/**
 * Works out the complete new list, as the result replaces the stored one. Any type but
 * 'removeBlackList' adds, and the Set drops repeats: a, b with b, c added gives a, b, c.
 */
function blackList(call: Call): GroupSettings {
  const { groups, addresses } = call.backend.messenger
  const current = groups.get(idIn(call, 'id'))?.settings.blackList ?? []
  const members = call.texts('usernames').map(addresses.id)
  return {
    blackList:
      call.text('type') === 'removeBlackList'
        ? current.filter(member => !members.includes(member))
        : [...new Set([...current, ...members])],
  }
}

/**
 * Builds the handlers for appointing and dismissing; they differ only in `on`.
 */
const admins = (on: boolean) => (call: Call) => {
  const { groupActions, messenger } = call.backend
  groupActions.setAdmins(
    idIn(call, 'id'),
    readerOf(call),
    call.texts('adminIds').map(messenger.addresses.id),
    on,
  )
  return {}
}

const nickname = (call: Call) => {
  const { messenger, groupActions } = call.backend
  const reader = readerOf(call)
  const id = idIn(call, 'id')
  // No right is named, as members may rename themselves. The name is set for the reader, so nobody
  // can change another's.
  groupActions.require(id, reader)
  messenger.groups.setNickname(id, reader, call.text('nickname'))
  groupActions.push(id, reader, 'setMemberNick', { nickname: call.text('nickname') })
  return {}
}

const safeMode = (on: boolean) =>
  setting(
    () => ({ safeModel: on }),
    ({ safeModel }) => ['setSafeModel', { safeModel }],
  )

export const groupRoutes: Routes = {
  'POST /:me/room/items/batch': call => {
    const { messenger, groupRecords, now } = call.backend
    const reader = readerOf(call)
    // A first request gets every group of the reader, whatever rooms it names; undefined stands
    // for no filter, while an empty list would match nothing.
    const wanted = call.fields.first ? undefined : call.texts('rooms').map(messenger.addresses.id)
    // Filtering starts from the reader's own groups, so the id of a group they are not in yields
    // no entry rather than an error.
    const groups = messenger.groups.of(reader).filter(group => !wanted || wanted.includes(group.id))
    return {
      completed: true,
      roomItems: groups.map(group => groupRecords.group(group, limitOf(call))),
      roomNames: [],
      leftRooms: [],
      otherIncRooms: [],
      ts: now(),
    }
  },
  'GET /:me/room/increAndLeave': call => {
    const { messenger, groupRecords, now } = call.backend
    const reader = readerOf(call)
    // Joined or changed groups and groups left are both counted from this time; without one it is
    // 0. The `ts` in the reply can serve as the next start.
    const since = Number(call.query.timestamp) || 0
    return {
      completed: true,
      roomItems: messenger.groups.of(reader, since).map(group => groupRecords.group(group, limitOf(call))),
      roomNames: [],
      leftRooms: messenger.groups.leftSince(reader, since).map(id => messenger.addresses.group(id)),
      otherIncRooms: [],
      ts: now(),
    }
  },
  'GET /:me/room/info': call => {
    const { groupActions, groupRecords } = call.backend
    return groupRecords.group(groupActions.require(idIn(call, 'mucId'), readerOf(call)), limitOf(call))
  },
  'GET /:me/room/members/page': call => {
    const { groupActions, groupRecords, messenger } = call.backend
    const group = groupActions.require(idIn(call, 'mucId'), readerOf(call))
    const size = Number(call.query.size) || 1000
    // Pages count from 1: page 3 of 1000 starts at member 2000. A missing page is the first.
    const start = ((Number(call.query.page) || 1) - 1) * size
    return messenger.groups
      .members(group.id)
      .slice(start, start + size)
      .map(groupRecords.member)
  },

  /** What a picture holds that leads others to the group. */
  'GET /qrcode/group': call => {
    // The picture holds the group's `gid`, not the id used for the lookup, and only a member can
    // get it.
    const { gid } = call.backend.groupActions.require(idIn(call, 'mucid'), readerOf(call))
    return { mucqr_id: String(gid) }
  },

  'POST /:me/room/:id/nickname': nickname,
  'POST /:me/room/:id/owner/nickname': nickname,
  'POST /:me/rooms/:id/administrator/assignment': admins(true),
  'POST /:me/rooms/:id/administrator/cancel': admins(false),

  ...announcementRoutes,

  'POST /:me/rooms/:id/safeModel': safeMode(true),
  'POST /:me/remove/rooms/:id/safeModel': safeMode(false),
  'POST /:me/mucmemberatall/:id': setting(() => ({ memberAtAll: true })),
  'POST /:me/remove/mucmemberatall/:id': setting(() => ({ memberAtAll: false })),
  'POST /:me/mucbanned/:id': setting(() => ({ banned: true })),
  'POST /:me/remove/mucbanned/:id': setting(() => ({ banned: false })),
  'POST /:me/mucbanned/:id/blackList': setting(blackList),
  'POST /roomsetting/:me/:id/private': setting(
    call => ({ isPrivate: call.text('private') === 'true' }),
    ({ isPrivate }) => ['setMucPrivate', { private: isPrivate }],
  ),
}
