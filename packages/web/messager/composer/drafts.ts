import { KWIMCache } from '#im/cache'
import type { ChatType } from '#im/client'
import { useMainStore } from '#web/base'
import { digestOf, isEmpty } from './content'
import { imageMap } from './imageMap'
import type { ComposerDraft, EditorOperation, OpenConversation } from './records'

type Place = Pick<OpenConversation, 'id' | 'type'>

interface Unsent extends Pick<ComposerDraft, 'atUser' | 'reply'> {
  editorDelta: EditorOperation[]
}

const draftOf = (id: string) => useMainStore().getDrafts[id] as ComposerDraft | undefined

function storeDraft(id: string, draft?: ComposerDraft) {
  const store = useMainStore()
  if (!draft && !(id in store.getDrafts)) return
  const { [id]: _former, ...others } = store.getDrafts
  store.update_drafts(draft ? { ...others, [id]: { ...draft } } : others)
}

/** In the list the conversation stands where its draft belongs, or no longer. */
function showInList({ id, type }: Place, draft?: { dateline: number; content: string }) {
  const digests = KWIMCache.getDigestManager()
  const entry = digests.getConversation(id)
  if (entry && (draft || entry.draft)) {
    digests.updateCache({ id, type: type as ChatType, draft, notSave: true })
  }
}

/** Keeps what was not sent for the next time that the conversation is open. */
export function saveToDraft(place: Place, { editorDelta, atUser, reply }: Unsent) {
  if (isEmpty(editorDelta)) {
    storeDraft(place.id)
    return showInList(place)
  }
  const content = digestOf(editorDelta)
  const dateline = Date.now()
  const hasMentions = Object.keys(atUser ?? {}).length > 0
  storeDraft(place.id, {
    content,
    editorDelta,
    imageMap: imageMap.of(editorDelta),
    dateline,
    ...(hasMentions && { atUser }),
    reply,
  })
  showInList(place, { dateline, content })
}

/** What comes for a conversation after the user has left it. */
export function addToDraft(place: Place, added: readonly EditorOperation[], mentioned?: Unsent['atUser']) {
  const { editorDelta = [], atUser, reply } = draftOf(place.id) ?? {}
  saveToDraft(place, { editorDelta: [...editorDelta, ...added], atUser: { ...mentioned, ...atUser }, reply })
}

/** Gives back what was not sent, and forgets it. */
export function takeDraft(id: string): ComposerDraft | undefined {
  const draft = draftOf(id)
  if (!draft) return undefined
  storeDraft(id)
  imageMap.restore(draft.imageMap)
  return draft
}
