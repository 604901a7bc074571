/*
 * Remembers for each group that the user closed its announcement, as a flag and the time of the
 * one closed; both must fit for it to count as closed.
 */
import { storageKeyStarts } from '#common/storage'
import type { IMGroup } from '#im/cache/groups/group'
import { currentOf } from '../announcements/changes'
import { keptPerGroup } from './keptPerGroup'

const flags = keptPerGroup<boolean>(storageKeyStarts.announcementClosed)
/** When the closed announcement was published: a later one is another. */
const times = keptPerGroup<number>(storageKeyStarts.closedAnnouncementTime)

export const isAnnouncementClosed = (group: IMGroup): boolean =>
  Boolean(flags.get(group.id)) && times.get(group.id) === currentOf(group)?.ts

export function closeAnnouncement(group: IMGroup): void {
  flags.set(group.id, true)
  times.set(group.id, currentOf(group)?.ts ?? 0)
}

/**
 * Clearing the flag is enough, as the time counts only along with it.
 */
export const reopenAnnouncement = ({ id }: IMGroup): void => flags.set(id, false)
