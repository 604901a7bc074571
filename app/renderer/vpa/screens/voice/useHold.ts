import { onBeforeUnmount, ref } from 'vue'
import type { Fate } from './useRecording'

/** A shorter press is none. */
const pressTime = 400
/** They press a button. */
const keys = [' ', 'Enter']
/** So high above the lower edge of the page a finger still sends. */
const sendHeight = 130

const fateAt = ({ clientX, clientY }: PointerEvent): Fate => {
  if (innerHeight - clientY < sendHeight) return 'send'
  return clientX > innerWidth / 2 ? 'edit' : 'cancel'
}

/** One speaks while the button is held down. Where a finger lets go decides what becomes of the words; a mouse sends them. */
export function useHold(start: () => void, stop: (fate: Fate) => void) {
  const fate = ref<Fate>('send')
  const isTouch = ref(false)
  let timer: ReturnType<typeof setTimeout> | undefined
  let isHeld = false

  function press(withFinger = false) {
    clearTimeout(timer)
    fate.value = 'send'
    isTouch.value = withFinger
    getSelection()?.removeAllRanges()
    document.body.classList.add('no-select')
    timer = setTimeout(() => {
      isHeld = true
      start()
    }, pressTime)
  }

  function move(event: PointerEvent) {
    if (isTouch.value) fate.value = fateAt(event)
  }

  function release(end = fate.value) {
    clearTimeout(timer)
    document.body.classList.remove('no-select')
    if (isHeld) stop(end)
    isHeld = false
  }
  onBeforeUnmount(() => release('cancel'))

  return {
    fate,
    isTouch,
    hold: {
      pointerdown: ({ isPrimary, button, pointerType }: PointerEvent) =>
        isPrimary && !button && press(pointerType !== 'mouse'),
      pointermove: move,
      pointerup: () => release(),
      /** A finger keeps the button, wherever it goes. */
      pointerleave: () => release(),
      /** The system has taken the finger away: nothing is sent that the user has not let go, and nothing is lost. */
      pointercancel: () => release('edit'),
      /** As with a mouse. Escape takes the words back. */
      keydown({ key, repeat }: KeyboardEvent) {
        if (key === 'Escape') release('cancel')
        else if (keys.includes(key) && !repeat) press()
      },
      keyup: ({ key }: KeyboardEvent) => keys.includes(key) && release(),
      blur: () => release(),
      /** Long presses have another meaning elsewhere. */
      contextmenu: (event: Event) => event.preventDefault(),
    },
  }
}
