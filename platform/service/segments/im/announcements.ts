/*
 * Publishes, edits, pins, removes and lists the announcements of a group. The settings hold one
 * current announcement and a list of past ones, newest first. Each change goes through `announce`,
 * which demands an administrator, stores what the callback returns and pushes the current
 * announcement if it was touched. Reading the past ones needs membership only.
 */
import { randomUUID } from 'node:crypto'
import { EVERYBODY } from '#common/ids'
import type { Call } from '../../http/call'
import type { Routes } from '../../http/routes'
import type { Announcement, GroupSettings } from '../../im/groups'
import { readerOf } from './guard'

const groupIn = (call: Call) => call.backend.messenger.addresses.id(call.text('id'))

/** Changes the announcements of a group as one of its administrators. All members hear of a change of the current one. */
const announce = (change: (call: Call, settings: GroupSettings) => GroupSettings) => (call: Call) => {
  const { messenger, groupActions, groupRecords } = call.backend
  const id = groupIn(call)
  const reader = readerOf(call)
  const { settings } = groupActions.require(id, reader, 'admin')
  const changes = change(call, settings)
  messenger.groups.changeSettings(id, changes)
  // Tests for the key, not its value: removing the current announcement returns the key with
  // undefined and must still be pushed. Deleting a past one, or pinning when there is none, leaves
  // the key out and ends here.
  if (!('announcement' in changes)) return {}
  const { announcement } = changes
  // After a removal members get this empty record in place of an announcement, with an empty id.
  const none = { content: '', creator: reader, ts: call.backend.now(), showTop: false }
  const attributes = {
    ...groupRecords.announcement(announcement ?? { ...none, announceId: '' }),
    operateUser: messenger.addresses.user(reader),
  }
  groupActions.push(id, reader, 'modifyAnnouncement', attributes)
  // whoever has another chat open is called to it, unless its author spares them; one that is only pinned is no news
  const isNew = announcement && announcement.ts !== settings.announcement?.ts
  if (isNew && call.text('atAllUser') !== 'false') {
    const content = `@所有人 群公告：${announcement.content}`
    messenger.post({
      from: reader,
      to: id,
      type: 'groupchat',
      contentType: 2,
      content: JSON.stringify({ content, atuser: [EVERYBODY] }),
      isNote: true,
    })
  }
  return attributes
}

const written = (call: Call): Announcement => ({
  announceId: randomUUID(),
  content: call.text('content'),
  creator: readerOf(call),
  ts: call.backend.now(),
  showTop: call.text('showTop') === 'true',
})

/**
 * The replaced announcement moves to the front of the past ones, unpinned, unless its content is
 * empty.
 */
const add = announce((call, { announcement, pastAnnouncements = [] }) => ({
  announcement: written(call),
  ...(announcement?.content && {
    pastAnnouncements: [{ ...announcement, showTop: false }, ...pastAnnouncements],
  }),
}))

const pin = (showTop: boolean) =>
  announce((_, { announcement }) => (announcement ? { announcement: { ...announcement, showTop } } : {}))

/** Nothing takes the place of the current one. */
const remove = announce((call, { announcement, pastAnnouncements = [] }) => {
  // A request without an id means the current announcement. With the id of a past one, only that
  // entry goes and the current one stays.
  const id = call.text('announceId')
  return !id || id === announcement?.announceId
    ? { announcement: undefined }
    : { pastAnnouncements: pastAnnouncements.filter(({ announceId }) => announceId !== id) }
})

/**
 * Three addresses add in the same way. An update keeps the current id but takes a new time and
 * author, so it is announced like a new one and the old text is not kept among the past ones.
 */
export const announcementRoutes: Routes = {
  'POST /:me/rooms/:id/announcement': add,
  'POST /:me/rooms/:id/addAnnounce': add,
  'POST /:me/rooms/:id/topPublishAnnounce': add,
  'POST /:me/rooms/:id/updAnnounce': announce((call, { announcement }) => ({
    announcement: { ...written(call), ...(announcement && { announceId: announcement.announceId }) },
  })),
  'POST /:me/rooms/:id/delAnnounce': remove,
  'POST /:me/rooms/:id/topAnnounce': pin(true),
  'POST /:me/remove/rooms/:id/cancel/cancelTopAnnounce': pin(false),
  'GET /:me/rooms/:id/queryAnnouncePage': call => {
    const { groupActions, groupRecords } = call.backend
    const { settings } = groupActions.require(groupIn(call), readerOf(call))
    const list = settings.pastAnnouncements ?? []
    const size = Number(call.query.size) || 20
    // `start` counts pages from 0: page 2 with size 20 begins at entry 40. `count` is the length
    // of the whole list, not of the page.
    const start = (Number(call.query.start) || 0) * size
    return { count: list.length, list: list.slice(start, start + size).map(groupRecords.announcement) }
  },
}
