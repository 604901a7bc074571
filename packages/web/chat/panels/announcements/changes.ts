import { type Fields, fieldsOf, numberIn, recordsOf } from '#common/json'
import { lang } from '#common/language'
import { type Announcement, KWIMCache } from '#im/cache'
import type { IMGroup } from '#im/cache/groups/group'
import { type Callbacks, ask } from '#im/client'
import { Toast } from '#web/base'
import { isUndone, tellReason } from '#web/shared/reasonOf'
import { lostRole } from '../group/groupRequest'

export const currentOf = ({ announcement }: IMGroup): Announcement | undefined =>
  announcement?.content ? announcement : undefined

const groups = () => KWIMCache.getGroupManager()

type Operation<Given> = (options: Given & { id: string } & Callbacks<unknown>) => void

/** Whether the service has done it. If not, the user reads why. `isDone`: whether the group shows it. */
async function changed<Given extends object>(
  group: IMGroup,
  operation: Operation<Given>,
  given: Given,
  isDone = () => false,
) {
  try {
    await ask(operation as Operation<object>, { ...given, id: group.id })
    return true
  } catch (error) {
    if (!(await isUndone(isDone))) return true
    tellReason(error, lostRole(group))
    return false
  }
}

/** Whether the group has an announcement since with that text. */
function showsNew(group: IMGroup, content: string) {
  const before = group.announcement
  return () => group.announcement !== before && (group.announcement?.content ?? '') === content
}

/** Every member is told. The former one goes into the history. */
export const addAnnouncement = (group: IMGroup, content: string, showTop: boolean) =>
  changed(group, groups().addAnnounce, { content, showTop }, showsNew(group, content))

/** It stays where it is: on top of the chat or not. */
export const editAnnouncement = (group: IMGroup, content: string, atAllUser: boolean) =>
  changed(
    group,
    groups().updAnnounce,
    { content, showTop: Boolean(group.announcement?.showTop), atAllUser },
    showsNew(group, content),
  )

export function deleteAnnouncement(group: IMGroup, { announceId = '' }: Announcement) {
  const isCurrent = () => currentOf(group)?.announceId === announceId
  const wasCurrent = isCurrent()
  return changed(group, groups().delAnnounce, { announceId }, () => wasCurrent && !isCurrent())
}

export async function switchPinned(group: IMGroup) {
  const isPinned = Boolean(group.announcement?.showTop)
  const { cancelTopAnnounce, topAnnounce } = groups()
  const isTurned = () => Boolean(group.announcement?.showTop) !== isPinned
  const done = await changed(group, isPinned ? cancelTopAnnounce : topAnnounce, {}, isTurned)
  if (done) Toast(lang(isPinned ? '取消置顶成功' : '置顶成功'))
}

export const pageSize = 20

export interface AnnouncementPage {
  count: number
  list: Announcement[]
}

/** From 0 on, the latest first. */
export async function pastAnnouncements(group: IMGroup, page: number): Promise<AnnouncementPage> {
  const reply: Fields = fieldsOf(await ask(groups().queryAnnouncePage, { id: group.id, page, pageSize }))
  return { count: numberIn(reply.count) ?? 0, list: recordsOf(reply.list) as Announcement[] }
}
