import { storage, storageKeyStarts } from '#common/storage'
import { KWIMCache } from '#im/cache'

/** "add": a new announcement; "edit": the current one with another text. */
export interface AnnouncementDraft {
  type: 'add' | 'edit'
  text: string
  /** What the announcement said that is being edited. */
  base?: string
}

const key = () => storageKeyStarts.announcementDrafts + KWIMCache.chat.getUserID()
const drafts = () => storage.get<Record<string, AnnouncementDraft>>(key(), {})

/** What was written and neither published nor given up, whatever has closed the panel. */
export const draftOf = (groupId: string): AnnouncementDraft | undefined => drafts()[groupId]

export function keepDraft(groupId: string, draft?: AnnouncementDraft): void {
  const { [groupId]: _, ...others } = drafts()
  storage.set(key(), draft ? { ...others, [groupId]: draft } : others)
}
