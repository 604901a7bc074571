import { nextTick, onBeforeUnmount, onMounted } from 'vue'
import { isEmpty } from '#web/message/writing/content'
import type { EditorOperation, OpenConversation } from '#web/message/writing/records'
import { keepWritten, restoreDrafts, saveToDraft, takeDraft } from './drafts'
import type { ComposerEditor } from './editor/composerEditor'
import { isComposersTurn } from './focusTurn'
import { offerLostText } from './lostTexts'
import type { Mentions } from './mentions/useMentions'
import type { Reply } from './useReply'

interface Composer {
  editor: () => ComposerEditor
  mentions: Mentions
  reply: Reply
}

/** So much writing is lost at most when the client ends without a warning. */
const keptAfter = 500

/** Each conversation has its own text: it goes when another one opens, and comes back with it. */
export function useDraft({ editor, mentions, reply }: Composer) {
  /** Whose text the editor holds. */
  let held: Pick<OpenConversation, 'id' | 'type'> | undefined
  let keeping: ReturnType<typeof setTimeout> | undefined

  /** What stood there when the conversation was opened. Who only looks in leaves it in its place in the list. */
  let found: { text: string; dateline?: number } | undefined
  const textOf = (content: EditorOperation[]) => JSON.stringify(content)

  function written() {
    const editorDelta = editor().content()
    const dateline = found && textOf(editorDelta) === found.text ? found.dateline : undefined
    return { editorDelta, atUser: mentions.all(), reply: reply.get(), dateline }
  }

  function keep() {
    clearTimeout(keeping)
    keeping = undefined
    if (held) keepWritten(held, written())
  }

  function leave() {
    clearTimeout(keeping)
    keeping = undefined
    if (held) {
      const unsent = written()
      saveToDraft(held, unsent)
      offerLostText(held.id, unsent.editorDelta)
    }
    held = undefined
    editor().clear()
    reply.set()
  }

  function showDraft(id: string) {
    const draft = takeDraft(id)
    reply.set(draft?.reply)
    if (draft?.editorDelta) editor().setContent(draft.editorDelta)
    found = draft && { text: textOf(editor().content()), dateline: draft.dateline }
    mentions.addAll(draft?.atUser)
  }

  function enter({ id, type }: OpenConversation, mayWrite: boolean) {
    const place = (held = { id, type })
    showDraft(id)
    // after a start the drafts may still be on their way
    void restoreDrafts()
      .then(() => editor().wordSpelt())
      .then(() => held === place && isEmpty(editor().content()) && showDraft(id))
    void nextTick(() => mayWrite && isComposersTurn() && editor().focus())
  }

  onMounted(() => addEventListener('pagehide', keep))
  onBeforeUnmount(() => removeEventListener('pagehide', keep))

  return {
    leave,
    keep,
    /** What has left must not come back after a restart, so that is written down at once. */
    follow: () => (isEmpty(editor().content()) ? keep() : void (keeping ??= setTimeout(keep, keptAfter))),
    /** Where nobody may write, the text can still be read. */
    open(conversation: OpenConversation, mayWrite: boolean) {
      if (held?.id === conversation.id) return
      leave()
      if (conversation.id) enter(conversation, mayWrite)
    },
  }
}
