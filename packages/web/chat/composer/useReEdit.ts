/*
 * Listens for `reEdit-message`, looks the message up in the cache and rebuilds the draft it came
 * from. The content goes into the editor at once, while the members for the mentions and the
 * answered message are fetched without anyone waiting. Both fetches note the conversation id
 * beforehand and drop their result when another conversation is open by then.
 */
import { readFields, recordsOf, textOf } from '#common/json'
import { KWIMCache } from '#im/cache'
import type { IMMessage } from '#im/cache/messages/message'
import { MESSAGE_CONTENT_TYPE, customDataOf, extendType } from '#im/client'
import { useBusEvents } from '#web/base'
import { imagesOf } from '#web/message/writing/content'
import type { ComposerImage, OpenConversation } from '#web/message/writing/records'
import { storedImage } from '#web/message/writing/storedViews'
import { mostImages, tooManyImages } from '#web/message/writing/tooManyImages'
import type { ComposerEditor } from './editor/composerEditor'
import { readReply } from './keptDrafts'
import { mentionName } from './mentions/mentions'
import type { Mentions } from './mentions/useMentions'
import type { Reply } from './useReply'

interface Composer {
  editor: () => ComposerEditor
  conversation: () => OpenConversation
  isOpen: () => boolean
  insertImage: (image: ComposerImage) => void
  mentions: Mentions
  reply: Reply
}

/** Puts a message that the user took back into the editor again. */
export function useReEdit({ editor, conversation, isOpen, insertImage, mentions, reply }: Composer) {
  function insertViews(views: ReturnType<typeof recordsOf>) {
    const pictures = views.filter(({ type }) => type === 'imageView').length
    // Counted before the loop, so a message with too many pictures inserts neither its pictures
    // nor its texts. A sum of exactly `mostImages` still passes.
    if (imagesOf(editor().content()).length + pictures > mostImages) return void tooManyImages()
    for (const { type, data } of views) {
      if (type === 'imageView') insertImage(storedImage(data))
      else editor().insert([{ insert: textOf(readFields(data).text) }])
    }
  }

  /** Whoever the message mentioned is mentioned again while the name stands in the text. */
  function addMentions(atuser: readonly string[]) {
    const { id } = conversation()
    // Members for whom `addKnown` returns true are done here; only the rest cost a request for the
    // group's member list.
    const unknown = atuser.filter(member => !mentions.addKnown(member))
    if (!unknown.length) return
    void KWIMCache.getGroupManager().getGroupMembers({
      id,
      success(members) {
        if (conversation().id !== id) return
        for (const member of members?.array ?? []) {
          if (unknown.includes(member.id)) mentions.add(member.id, mentionName(member))
        }
      },
    })
  }

  async function answerAgain(answered: string) {
    const { id } = conversation()
    const message = await readReply(answered)
    if (conversation().id === id) reply.resume(message)
  }

  function reEdit({ data, original = data, reply: quoted }: IMMessage) {
    // A message that is still in force is left alone, and nothing is inserted while no
    // conversation is open.
    if (data.contentType !== MESSAGE_CONTENT_TYPE.REVOCATION || !isOpen()) return
    // the service's copy, which comes after each interruption, is empty
    const { content, extend, atuser } = data.content ? data : original
    // A message of texts and pictures keeps its parts in `extend`, in their order. Other content
    // is inserted only if it is a plain string.
    if (extendType(extend) === 'imageTextMessage') insertViews(recordsOf(customDataOf(extend).views))
    else if (typeof content === 'string') editor().insert([{ insert: content }])
    if (atuser?.length) addMentions(atuser)
    if (quoted) void answerAgain(quoted.id)
  }

  useBusEvents({
    'reEdit-message'({ id }) {
      const message = KWIMCache.getMessageManager().get(id)
      if (message) reEdit(message)
    },
  })
}
