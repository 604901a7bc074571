import { KWIMCache } from '#im/cache'
import { CHAT_TYPE, type ChatType } from '#im/client'
import { useMainStore } from '#web/base'
import { digestOf, isEmpty, putBefore } from '#web/message/writing/content'
import { imageMap } from '#web/message/writing/imageMap'
import type { ComposerDraft, EditorOperation, OpenConversation } from '#web/message/writing/records'
import { keepDraft, readKeptDrafts } from './keptDrafts'

type Place = Pick<OpenConversation, 'id' | 'type'>

interface Unsent extends Pick<ComposerDraft, 'atUser' | 'reply'> {
  editorDelta: readonly EditorOperation[]
  /** When it was written, if that is not now. */
  dateline?: number
}

/** What the user has taken off the list, and not written in since. */
const unlisted = new Set<string>()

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
  if (draft) digests.drafts.set(id, draft)
  else digests.drafts.delete(id)
  const entry = digests.getConversation(id)
  if (entry && (draft || entry.draft)) {
    digests.updateCache({ id, type: type as ChatType, draft, notSave: true })
  }
}

function draftFrom({ editorDelta, atUser, reply, dateline = Date.now() }: Unsent) {
  if (isEmpty(editorDelta)) return
  const hasMentions = Object.keys(atUser ?? {}).length > 0
  return {
    content: digestOf(editorDelta),
    editorDelta,
    imageMap: imageMap.of(editorDelta),
    dateline,
    ...(hasMentions && { atUser }),
    reply,
  }
}

/** What has left the editor and may still come back. */
const held = new Map<string, Unsent>()

/** The client may end at any time, and what is held comes back then. */
function keepOnDisk(place: Place, unsent: Unsent, isUnlisted?: boolean) {
  const before = held.get(place.id)
  const { editorDelta, atUser, reply = before?.reply } = unsent
  const whole = before && {
    editorDelta: putBefore(editorDelta, before.editorDelta),
    atUser: { ...before.atUser, ...atUser },
    reply,
  }
  void keepDraft(place, draftFrom(whole ?? unsent), isUnlisted)
}

/** Returns what lets go of it. */
export function holdText(place: Place, unsent: Unsent): () => void {
  held.set(place.id, unsent)
  return () => {
    held.delete(place.id)
    void keepDraft(place, draftOf(place.id), unlisted.has(place.id))
  }
}

/** Keeps what was not sent for the next time that the conversation is open. */
export function saveToDraft(place: Place, unsent: Unsent) {
  const draft = draftFrom(unsent)
  storeDraft(place.id, draft)
  keepOnDisk(place, unsent, unlisted.has(place.id))
  showInList(place, draft && { dateline: draft.dateline, content: draft.content })
}

/** While somebody writes. */
export function keepWritten(place: Place, unsent: Unsent) {
  unlisted.delete(place.id)
  keepOnDisk(place, unsent)
}

/** The conversation is off the list, and shall not come back for its draft. */
export function unlistDraft(place: Place) {
  unlisted.add(place.id)
  const draft = draftOf(place.id)
  if (draft) void keepDraft(place, draft, true)
}

let restored: Promise<Place[]> | undefined

/** What was not sent before the client ended waits in its conversations. */
export function restoreDrafts(): Promise<Place[]> {
  restored ??= readKeptDrafts().then(kept => {
    for (const { id, type, draft, isUnlisted } of kept) {
      if (draftOf(id)) continue
      if (isUnlisted) unlisted.add(id)
      storeDraft(id, draft)
      showInList({ id, type }, { dateline: draft.dateline ?? 0, content: draft.content ?? '' })
    }
    return kept.map(({ id, type }) => ({ id, type }))
  })
  return restored
}

/** Once the list is whole: who has begun to write to somebody for the first time finds him there again. */
export async function listDrafts(): Promise<void> {
  for (const { id, type } of await restoreDrafts()) {
    const isMissing = () => !KWIMCache.getDigestManager().getConversation(id)
    if (type !== CHAT_TYPE.CHAT || unlisted.has(id) || !draftOf(id) || !isMissing()) continue
    const show = () => {
      const draft = draftOf(id)
      if (draft) showInList({ id, type }, { dateline: draft.dateline ?? 0, content: draft.content ?? '' })
    }
    void KWIMCache.getMessageManager().getHistoryMessage({ id, type, size: 1, success: show, error: show })
  }
}

/** What comes for a conversation after the user has left it. */
export function addToDraft(
  place: Place,
  added: readonly EditorOperation[],
  late: Pick<Unsent, 'atUser' | 'reply'> = {},
) {
  const { editorDelta = [], atUser, reply = late.reply } = draftOf(place.id) ?? {}
  saveToDraft(place, {
    editorDelta: [...editorDelta, ...added],
    atUser: { ...late.atUser, ...atUser },
    reply,
  })
}

/** Gives back what was not sent, and forgets it. */
export function takeDraft(id: string): ComposerDraft | undefined {
  const draft = draftOf(id)
  if (!draft) return undefined
  storeDraft(id)
  imageMap.restore(draft.imageMap)
  return draft
}
