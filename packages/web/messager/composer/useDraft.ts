import { nextTick } from 'vue'
import { saveToDraft, takeDraft } from './drafts'
import type { ComposerEditor } from './editor/composerEditor'
import type { OpenConversation } from './records'
import type { Mentions } from './mentions/useMentions'
import type { Reply } from './useReply'

interface Composer {
  editor: () => ComposerEditor
  mentions: Mentions
  reply: Reply
}

/** Each conversation has its own text: it goes when another one opens, and comes back with it. */
export function useDraft({ editor, mentions, reply }: Composer) {
  /** Whose text the editor holds. */
  let held: Pick<OpenConversation, 'id' | 'type'> | undefined

  function leave() {
    if (held) {
      saveToDraft(held, { editorDelta: editor().content(), atUser: mentions.all(), reply: reply.get() })
    }
    held = undefined
    editor().clear()
    reply.set()
  }

  function enter({ id, type }: OpenConversation) {
    held = { id, type }
    const draft = takeDraft(id)
    reply.set(draft?.reply)
    if (draft?.editorDelta) editor().setContent(draft.editorDelta)
    mentions.reset(draft?.atUser)
    void nextTick(() => editor().focus())
  }

  return {
    leave,
    /** Where nobody may write, the draft stays where it is. */
    open(conversation: OpenConversation, mayWrite: boolean) {
      if (held?.id !== conversation.id) leave()
      if (!held && conversation.id && mayWrite) enter(conversation)
    },
  }
}
