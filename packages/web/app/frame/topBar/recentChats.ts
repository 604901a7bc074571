import { lang } from '#common/language'
import { decodeEntities } from '#common/text'
import type { RecentUseItem } from '#common/vuexBridge'
import { KWIMCache } from '#im/cache'
import { getRecentChats, saveRecentUseItem } from '#web/shared/recentUse'

export interface RecentChat extends RecentUseItem {
  type: string
  /** The chat with oneself. */
  isAssistant: boolean
}

/** A group that was in no list since the start is not cached, and still there. */
async function isGone({ id, type }: RecentUseItem) {
  if (type !== 'groupchat') return false
  const groups = KWIMCache.getGroupManager()
  return !groups.get(id) && !(await groups.getGroupInfo(id)).id
}

/** What a group is called by now; its name was kept when it was opened. */
const nameOf = ({ id, type, name }: RecentUseItem) =>
  (type === 'groupchat' && KWIMCache.getGroupManager().get(id)?.name) || name

/** The conversations that the user was in last, the newest first. Groups that he has left are forgotten. */
export async function loadRecentChats(): Promise<RecentChat[]> {
  const recent = await getRecentChats()
  const gone = await Promise.all(recent.map(isGone))
  for (const { id } of recent.filter((_, index) => gone[index])) {
    void saveRecentUseItem({ item: { id }, isRemove: true })
  }
  const ownId = String(KWIMCache.chat.getUserID())
  return recent
    .filter((_, index) => !gone[index])
    .map(({ type = '', ...chat }) => ({
      ...chat,
      type,
      name: nameOf({ ...chat, type }),
      isAssistant: type === 'chat' && String(chat.id) === ownId,
    }))
}

export const chatName = ({ name = '' }: RecentChat) => decodeEntities(lang(name))
