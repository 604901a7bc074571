import { $eventbus } from '#common/eventbus'
import { isRobot } from '#common/ids'
import { KWIMCache } from '#im/cache'
import type { IMMessage } from '#im/cache/messages/message'
import { CHAT_TYPE, isCard } from '#im/client'
import { useBusEvents } from '#web/base'
import type { ReplyRobot } from '#web/message/writing/records'
import { isAnswerable } from './answerable'
import type { ComposerEditor } from './editor/composerEditor'
import type { Mentions } from './mentions/useMentions'

interface Composer {
  editor: () => ComposerEditor
  replyRobots: () => readonly ReplyRobot[]
  mentions: Mentions
}

/** The message that the next text answers. */
export function useReply({ editor, replyRobots, mentions }: Composer) {
  let replied: IMMessage | undefined

  function mentionSender({ data, type, fromRoster }: IMMessage) {
    if (type !== CHAT_TYPE.GROUP_CHAT || !fromRoster) return
    const { id, name } = fromRoster
    if (isRobot(id) && isCard(data.extend)) {
      const robot = replyRobots().find(({ robotUserId }) => robotUserId === id)
      if (robot) mentions.mentionOnce(id, robot.robotName)
    } else if (id !== KWIMCache.chat.getUserID()) {
      mentions.mentionOnce(id, mentions.nameInGroup(id) || name)
    }
  }

  useBusEvents({
    replyMessage({ id }) {
      replied = KWIMCache.getMessageManager().get(id)
      editor().focus()
      if (replied) mentionSender(replied)
    },
    /** With an id it tells of a message that was taken back, in whichever conversation. */
    cancelReplyMessage(id) {
      if (!id || id === replied?.id) replied = undefined
    },
  })

  const get = () => (replied && isAnswerable(replied) ? replied : undefined)

  return {
    get,
    set: (message?: IMMessage | null) => void (replied = message ?? undefined),
    /** A text that comes back answers what it answered, unless the user answers something else by now. */
    resume(message?: IMMessage) {
      if (!message || get()) return
      replied = message
      $eventbus.$emit('replyMessageContent', message)
    },
  }
}

export type Reply = ReturnType<typeof useReply>
