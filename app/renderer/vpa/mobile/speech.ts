import type { Speaker } from '../facade/speech'
import type { DictationEvent } from '../speech/dictation'
import { useSettings } from '../store/settings'
import { type MobileClient, mobileClient } from './client'
import { mayUse } from './permission'

/** The client reads aloud by itself. */
export const nativeSpeaker = ({ assistant }: MobileClient): Speaker => ({
  speak: text => new Promise(done => assistant.startSpeaking({ text }, () => done())),
  stop: () => assistant.stopSpeaking(),
})

/** In ms: who was asked for his leave meanwhile has let go of the button. */
const atOnce = 1000

/** It also listens by itself. So long a silence ends what was said, in ms. */
const silenceOf = (isHeld: boolean) => (isHeld ? 10_000 : 2000)

export function startNativeDictation(tell: (event: DictationEvent) => void) {
  const { api, assistant } = mobileClient()!
  const time = silenceOf(useSettings().longPressToSpeak)
  const since = performance.now()
  let isOver = false

  function hear(event: DictationEvent) {
    if (isOver) return
    isOver = event.eventType === 'recognizerSuccess' || event.eventType === 'recognizerFailure'
    tell(event)
  }
  mayUse(api, 'microphone').then(
    () => {
      const isLate = performance.now() - since > atOnce
      if (isOver || isLate) return hear({ eventType: 'recognizerFailure', cause: 'late' })
      api.vibrateShort()
      assistant.startRecording({ bosTime: time, eosTime: time }, hear)
    },
    () => hear({ eventType: 'recognizerFailure', cause: 'deaf' }),
  )
  return {
    stop: () => assistant.stopRecording(),
    cancel() {
      hear({ eventType: 'recognizerFailure' })
      assistant.stopRecording()
    },
  }
}
