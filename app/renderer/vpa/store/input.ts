import { defineStore } from 'pinia'
import { nextTick, ref, shallowRef } from 'vue'
import { type DigitalRobot, SystemRobot } from '../types'

export type InputMode = 'mic' | 'keyboard'

export interface InputState {
  value?: string
  mode?: InputMode
  /** It came from another window of the assistant, on a phone. */
  notSend?: boolean
}

/** The caret goes behind what stands in the field. */
async function focusField() {
  await nextTick()
  const field = document.getElementById('ipt')
  if (!(field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement)) return
  field.focus()
  field.setSelectionRange(field.value.length, field.value.length)
}

/** The row where the user speaks or types. */
export const useInput = defineStore('input', () => {
  const value = ref('')
  /** Typed before something else came into the field. It comes back when that is sent. */
  const draft = ref('')
  const mode = ref<InputMode>('mic')
  const showSelectRobot = ref(false)
  const robot = shallowRef<DigitalRobot>(SystemRobot)
  return {
    value,
    draft,
    mode,
    showSelectRobot,
    robot,
    setState(state: InputState) {
      if (state.value !== undefined && state.value !== value.value) draft.value ||= value.value
      value.value = state.value ?? value.value
      mode.value = state.mode ?? mode.value
      if (state.mode === 'keyboard') void focusField()
    },
    /** What else stands in the field waits to be asked. */
    asked(text: string) {
      if (value.value !== text) return
      value.value = draft.value
      draft.value = ''
    },
  }
})
