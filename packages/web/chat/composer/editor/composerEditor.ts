import Quill from 'quill'
import 'quill/dist/quill.core.css'
import { inPage, isInField, isPageCovered } from '#web/base'
import type { EditorOperation, ImageEmbed } from '#web/message/writing/records'
import { joinTexts } from '#web/message/writing/content'
import { registerImageBlot } from './imageBlot'
import { registerMentionMark } from './mentionMark'

/** Only what the user does can be undone, and none of it happens while the editor is disabled. */
const USER = 'user'

/** Every text ends with a line break that nobody typed. */
function withoutLastBreak(operations: EditorOperation[]): EditorOperation[] {
  const last = operations.at(-1)
  if (typeof last?.insert !== 'string') return operations
  const insert = last.insert.replace(/\n$/, '')
  return [...operations.slice(0, -1), ...(insert ? [{ ...last, insert }] : [])]
}

/** A position in the text, which moves with what is typed before it. */
export interface Place {
  index: number
}

interface Arrival {
  isLate?: boolean
  /** Where it belongs; else at the cursor. */
  place?: Place
}

/** In another field, or in a dialog that lies over the page. */
export const isBusyElsewhere = () => isInField() || isPageCovered()

/**
 * The text with its pictures. Positions count characters, and a picture is one. `onChange` hears of every change,
 * `onCursor` when the cursor may have moved.
 */
export function createComposerEditor(place: HTMLElement, label: string) {
  registerImageBlot()
  registerMentionMark()
  const quill = new Quill(place, {
    // plain texts travel: what looks formatted here would not there
    formats: ['image', 'mention'],
    modules: {
      toolbar: false,
      keyboard: { bindings: { tab: null } },
      // the pane takes dropped files, and knows which of them are pictures of its own
      uploader: { handler() {} },
    },
  })
  place.tabIndex = -1
  quill.root.spellcheck = false
  quill.root.role = 'textbox'
  quill.root.ariaMultiLine = 'true'
  quill.root.ariaLabel = label
  // Quill notes the cursor's place a moment after each move, which is too late for who leaves in a hurry.
  quill.root.addEventListener('blur', () => {
    const [range] = quill.selection.getRange()
    if (range) quill.selection.savedRange = range
  })
  // The page has one cursor: a field elsewhere takes it along, and the browser would begin anew before the text.
  quill.root.addEventListener('focus', () => quill.setSelection(quill.selection.savedRange, 'silent'))
  // A change is undone together with those of a moment before. What was typed just before all is deleted has to come back.
  quill.on('selection-change', selected => {
    if (selected?.length) quill.history.cutoff()
  })
  // until then a picture has no height
  quill.root.addEventListener('load', () => quill.scrollSelectionIntoView(), { capture: true })

  /** Of what comes late. They go with the text that they stand in. */
  const places = new Set<Place>()
  quill.on('text-change', change => {
    for (const place of places) place.index = change.transformPosition(place.index, true)
  })

  const inText = (place?: Place) => (place && places.has(place) ? place : undefined)

  /** Where the cursor is, also while another field has the focus. A text that became shorter pulls it along. */
  function range() {
    const { index, length } = quill.getSelection() ?? quill.selection.savedRange
    const end = quill.getLength() - 1
    return { index: Math.min(index, end), length: Math.min(length, Math.max(end - index, 0)) }
  }
  /** Where the word begins that an input method is spelling. The text does not know of it before it ends. */
  let spelling = 0
  quill.on(Quill.events.COMPOSITION_START, () => void (spelling = range().index))

  /** Setting the cursor takes the focus. Where somebody writes elsewhere, it waits for him to come back. */
  function placeCursor(index: number, source: 'user' | 'api') {
    if (quill.hasFocus() || !isBusyElsewhere()) quill.setSelection(index, 0, source)
    else quill.selection.savedRange = { index, length: 0 }
  }
  /** Quill keeps what the page has selected, and would take the focus for it. */
  function letGoOfSelection() {
    const selection = getSelection()
    if (quill.root.contains(selection?.anchorNode ?? null)) selection!.removeAllRanges()
  }
  const contentOf = (index?: number, length?: number) =>
    quill.getContents(index, length).ops as EditorOperation[]

  const deleteAt = (index: number, length: number) => {
    quill.deleteText(index, length, USER)
    placeCursor(index, USER)
  }

  /**
   * At the cursor, in the place of what is selected. The cursor then stands behind it. What was on its way comes also
   * while the editor is disabled; it takes the place of nothing, and no focus from who writes elsewhere by now.
   */
  function insert(operations: readonly EditorOperation[], { isLate = false, place: kept }: Arrival = {}) {
    const place = inText(kept)
    const source = isLate && !quill.isEnabled() ? 'api' : USER
    if (!isLate || !isBusyElsewhere()) quill.focus()
    const selected = range()
    if (!quill.hasFocus()) letGoOfSelection()
    if (selected.length && !isLate) quill.deleteText(selected.index, selected.length, source)
    const cursor = selected.index + (isLate ? selected.length : 0)
    const start = place?.index ?? cursor
    let index = start
    for (const { insert, attributes } of operations) {
      const piece = typeof insert === 'string' ? insert.replace(/\r\n?/g, '\n') : insert.image
      if (typeof piece === 'string') quill.insertText(index, piece, { mention: false, ...attributes }, source)
      else quill.insertEmbed(index, 'image', piece, source)
      index += typeof piece === 'string' ? piece.length : 1
    }
    if (place) place.index = index
    placeCursor(cursor < start ? cursor : cursor + index - start, USER)
    if (quill.hasFocus()) quill.scrollSelectionIntoView()
  }

  return {
    root: quill.root,
    onChange: (run: () => void) => void quill.on('text-change', run),
    onCursor: (run: () => void) => void quill.on('selection-change', run),

    content: (): EditorOperation[] => withoutLastBreak(contentOf()),
    text: () => quill.getText().slice(0, -1),
    /** Up to the cursor or a place, from the last picture on. */
    textBefore(place?: Place) {
      const { index } = inText(place) ?? range()
      const last = joinTexts(contentOf(0, index)).at(-1)?.insert
      return typeof last === 'string' ? last : ''
    },
    /** From the cursor on, up to the next picture. */
    textAfter() {
      const [next] = joinTexts(contentOf(range().index))
      return typeof next?.insert === 'string' ? next.insert : ''
    },
    selected() {
      const { index, length } = range()
      return length ? contentOf(index, length) : []
    },
    isFocused: () => quill.hasFocus(),
    /** Any change ends the word that an input method is spelling, and takes the focus: what comes late waits for it. */
    async wordSpelt() {
      if (!quill.composition.isComposing) return
      await new Promise(done => quill.once(Quill.events.COMPOSITION_END, done))
    },
    /** In the editor's own box. */
    cursorBounds() {
      const { left, top, height } = quill.getBounds(range().index) ?? { left: 0, top: 0, height: 0 }
      return { left: inPage(left), top: inPage(top), height: inPage(height) }
    },

    /** Puts a whole content into it, with the cursor at its end. There is nothing to undo then. It may come late. */
    setContent(operations: readonly EditorOperation[]) {
      places.clear()
      quill.setContents([...operations, { insert: '\n' }], 'api')
      quill.history.clear()
      placeCursor(quill.getLength() - 1, 'api')
    },
    moveToEnd: () => quill.setSelection(quill.getLength() - 1, 0, USER),
    clear() {
      places.clear()
      quill.setContents([], 'api')
      quill.history.clear()
    },
    /** Where the cursor is now, for what is on its way: what is typed meanwhile comes behind it. */
    keepPlace() {
      const place = { index: quill.composition.isComposing ? spelling : range().index }
      places.add(place)
      return place
    },
    insert,
    /** It stays selected, so that another one can take its place. */
    insertChoice(text: string) {
      const { index } = range()
      insert([{ insert: text }])
      quill.setSelection(index, text.length, 'silent')
    },
    selectImage(image: HTMLImageElement) {
      const blot = Quill.find(image)
      if (blot && !(blot instanceof Quill)) quill.setSelection(quill.getIndex(blot), 1, USER)
    },
    selectAll: () => quill.setSelection(0, quill.getLength() - 1, USER),
    deleteSelected() {
      const { index, length } = range()
      if (length) deleteAt(index, length)
    },
    deleteBefore: (length: number) => deleteAt(range().index - length, length),
    deleteAfter: (length: number) => deleteAt(range().index, length),
    moveBack: (length: number) => quill.setSelection(range().index - length, 0, USER),
    mark: (index: number, length: number, mention: string) =>
      void quill.formatText(index, length, { mention }, 'api'),
    /** Shows another picture in the place of one. */
    replaceImage(image: ImageEmbed) {
      let index = 0
      for (const { insert } of contentOf()) {
        if (typeof insert !== 'string' && insert.image.imageId === image.imageId) {
          quill.updateContents([{ retain: index }, { delete: 1 }, { insert: { image } }], USER)
          return insert.image
        }
        index += typeof insert === 'string' ? insert.length : 1
      }
      return undefined
    },
    /** Whoever is writing goes on for a moment: his keys stay here, and scroll no list that he clicked before. */
    enable(isEnabled: boolean) {
      const isWriting = quill.hasFocus()
      quill.enable(isEnabled)
      if (isWriting && !isEnabled) place.focus()
    },
    /** One that is disabled has no cursor, and would take what is selected elsewhere. */
    focus: () => void (quill.isEnabled() && quill.focus()),
    blur: () => quill.blur(),
  }
}

export type ComposerEditor = ReturnType<typeof createComposerEditor>

export const isLineStart = (textBefore: string) => !textBefore || textBefore.endsWith('\n')
