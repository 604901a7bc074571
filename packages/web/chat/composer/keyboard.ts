import { nextTick } from 'vue'
import { $eventbus } from '#common/eventbus'
import { expectNewEnter } from '#web/base'
import type { ComposerEditor } from './editor/composerEditor'
import { mentionBefore, tokenAfter, tokenBefore } from './tokens'

interface Composer {
  editor: () => ComposerEditor
  /** The names of those who were picked. */
  names: () => string[]
  isPickerShown: () => boolean
  closePicker: () => void
  /** Begins to tick several members in the picker, or mentions those who are ticked. */
  toggleMultiSelect: () => void
  /** Whether the picker has taken the blank, with which it ticks the marked member. */
  tickMarked: () => boolean
  /** Enter sends; else Ctrl or Cmd with Enter does. */
  isEnterToSend: () => boolean
  send: () => void
}

/** What keys do before the editor sees them. */
export function composerKeys(composer: Composer) {
  const { editor, isPickerShown, isEnterToSend, send } = composer

  function onBackspace(event: KeyboardEvent) {
    if (editor().selected().length) return
    const length = tokenBefore(editor().textBefore(), composer.names())
    if (!length) return
    event.preventDefault()
    editor().deleteBefore(length)
  }

  function onDelete(event: KeyboardEvent) {
    if (editor().selected().length) return
    const length = tokenAfter(editor().textAfter(), composer.names())
    if (!length) return
    event.preventDefault()
    editor().deleteAfter(length)
  }

  function onLeft(event: KeyboardEvent) {
    if (event.shiftKey || editor().selected().length) return
    const length = mentionBefore(editor().textBefore(), composer.names())
    if (!length) return
    event.preventDefault()
    editor().moveBack(length)
  }

  /** The list of conversations hears these too: it moves on while there is no text. */
  function onUpOrDown(event: KeyboardEvent) {
    if (isPickerShown()) {
      event.preventDefault()
      $eventbus.$emit('scrollAtBox', event.keyCode)
    }
    if (editor().content().length) event.stopPropagation()
  }

  /** The picker takes its marked member, once it shows what was typed last. Without one, `otherwise` runs. */
  function choose(otherwise?: () => void) {
    expectNewEnter()
    void nextTick(() => $eventbus.$emit('enterAtBox', otherwise))
  }

  function onEnter(event: KeyboardEvent) {
    const isCommand = event.ctrlKey || event.metaKey
    if (isCommand && isPickerShown()) {
      event.preventDefault()
      return composer.toggleMultiSelect()
    }
    const isBreak = isEnterToSend() ? isCommand || event.altKey || event.shiftKey : event.altKey && !isCommand
    const isSend = !isBreak && (isEnterToSend() || isCommand)
    const isChoice = isPickerShown() && !isBreak && !event.shiftKey
    if (!isBreak && !isSend && !isChoice) return
    event.preventDefault()
    if (isBreak) editor().insert([{ insert: '\n' }])
    else if (isChoice) choose(isSend ? send : undefined)
    else send()
  }

  function onEscape(event: KeyboardEvent) {
    if (!isPickerShown()) return
    event.stopPropagation()
    composer.closePicker()
  }

  // By code: while an input method is at work every key has the code 229, and is none of these.
  const handlers: Partial<Record<number, (event: KeyboardEvent) => void>> = {
    8: onBackspace,
    13: onEnter,
    27: onEscape,
    32: event => composer.tickMarked() && event.preventDefault(),
    37: onLeft,
    38: onUpOrDown,
    40: onUpOrDown,
    46: onDelete,
  }
  return (event: KeyboardEvent) => handlers[event.keyCode]?.(event)
}
