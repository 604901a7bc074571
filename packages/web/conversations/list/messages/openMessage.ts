/*
 * Finds out whether a message can still be reached, offers to drop its row if not, and otherwise
 * leads the router to its conversation. The first two steps are separate from the opening, which
 * checks nothing itself, so a caller has to ask for the obstacle beforehand.
 */
import { useRouter } from 'vue-router'
import { lang } from '#common/language'
import type { IMMessage } from '#im/cache/messages/message'
import { DBManager } from '#im/database'
import { cleanCacheConfirm } from '#web/base'
import { conversationRoute } from '#web/shared/place'
import { isInGroup } from './messageLines'

/** Why a message cannot be shown any more. */
export async function obstacleOf(message: IMMessage): Promise<'group' | 'message' | undefined> {
  const { id, opposite } = message
  // A group that is gone settles the matter before the deleted messages are asked; a message of a
  // group that is still found goes on to that second check.
  if (isInGroup(message)) {
    const group = await DBManager.digest.getGroupById({ id: opposite?.id ?? '' })
    if (!group?.id) return 'group'
  }
  return (await DBManager.message.getDeleteMsg({ id })) ? 'message' : undefined
}

/** Says so, and offers to take it off the list. */
export const offerRemoval = (message: string, remove: () => void) =>
  cleanCacheConfirm({
    title: lang('提示'),
    message: lang(message),
    noCancel: true,
    saveBtnText: lang('移出列表'),
    success: remove,
  })

/** Opens the conversation at the message. */
export function useOpenMessage() {
  const router = useRouter()
  return ({ id, type = 'chat', opposite, from, sessionVersion }: IMMessage) =>
    void router.replace(
      conversationRoute({ id: opposite?.id ?? from?.id ?? '', type }, { sessionVersion, messageId: id }),
    )
}
