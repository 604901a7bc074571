import { noteHeldBack } from './heldBack'
import { isField } from './isInField'

/** In ms. So soon, Enter was meant for what the user had before him until then. */
const reaction = 500
/** In ms. What the focus follows so soon, the user has moved. */
const atOnce = 100

const steering = /^(Tab|Arrow\w+|Page\w+|Home|End)$/
const breaksLines = 'textarea, [contenteditable]'

/** By the clock of events. */
let movedAt = -Infinity
/** Where the key went down that is held. */
let began: EventTarget | undefined

/** For a field in which Enter means something else from now on, as where a list of suggestions closes. */
export function expectNewEnter(): void {
  movedAt = performance.now()
  began = undefined
}

/** Windows of the desktop in which the user answers now. */
let elsewhere = 0

/** For what a window of the desktop asks, as for a file: an Enter that comes after its answer was for that window. */
export async function answeredElsewhere<Answer>(answer: Promise<Answer>): Promise<Answer> {
  elsewhere++
  try {
    return await answer
  } finally {
    elsewhere--
    expectNewEnter()
  }
}

/**
 * In the whole page, Enter, and the blank that presses a button, are for what had the focus before the page moved it. Held,
 * they act once. Who has begun to write in the new place, or steers there, means it.
 */
export function followLateKeys(): void {
  let handAt = -Infinity
  let escapedAt = -Infinity
  let focused: EventTarget | null = null

  function onFocus({ target, timeStamp }: Event) {
    // the window alone was away
    if (target === focused && !elsewhere) return
    focused = target
    began = undefined
    // what Escape closes leads back to the text; what it asks first has a button there
    const handedAt = isField(target as Element) ? Math.max(handAt, escapedAt) : handAt
    movedAt = timeStamp - handedAt > atOnce ? timeStamp : -Infinity
  }

  function onKey(event: KeyboardEvent) {
    const { key, repeat, target, timeStamp, isComposing, isTrusted } = event
    if (!isTrusted || isComposing || !(target instanceof Element)) return
    if (steering.test(key)) {
      movedAt = -Infinity
      handAt = performance.now()
      return
    }
    if (key === 'Escape') escapedAt = performance.now()
    const isSoon = timeStamp - movedAt < reaction
    if (key !== 'Enter' && (key !== ' ' || isField(target))) {
      // somebody who was writing elsewhere still is
      if (isSoon && key.length === 1 && !isField(target)) movedAt = timeStamp
      return
    }
    if (!repeat) began = isSoon ? undefined : target
    const isHeld = repeat && !(began === target && target.matches(breaksLines))
    // where the focus goes from here, the page leads it
    if (!isHeld && !isSoon) return void (handAt = -Infinity)
    event.preventDefault()
    event.stopImmediatePropagation()
    if (!repeat) noteHeldBack(event)
  }

  /** The press itself goes on where the focus has gone meanwhile, and would press the button there. */
  function onRest(event: KeyboardEvent) {
    if (event.key === 'Enter' && event.isTrusted && event.target !== began) event.preventDefault()
  }

  const onFiles = ({ target }: Event) =>
    void (target instanceof HTMLInputElement && target.type === 'file' && expectNewEnter())

  const onWriting = ({ isTrusted }: Event) => void (isTrusted && (movedAt = -Infinity))

  addEventListener('pointerdown', () => void (handAt = performance.now()), { capture: true })
  addEventListener('focusin', onFocus, { capture: true })
  // the message puts in itself what is pasted
  for (const name of ['input', 'paste'] as const) addEventListener(name, onWriting, { capture: true })
  // the browser's own dialog has answered
  for (const name of ['change', 'cancel']) addEventListener(name, onFiles, { capture: true })
  addEventListener('keydown', onKey, { capture: true })
  addEventListener('keypress', onRest, { capture: true })
}
