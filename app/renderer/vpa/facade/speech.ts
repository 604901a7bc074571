import { debounceCall } from '#common/calls'
import { execEvent } from './events'

/** Reads a text aloud; resolves when it has been heard, or was stopped. */
export interface Speaker {
  speak(text: string): Promise<void>
  stop(): void
}

let speaker: Speaker | undefined
let queue: string[] = []
let speaking = false

export const useSpeaker = (given: Speaker | undefined) => void (speaker = given)

/** Texts that come shortly after one another are read in one go. What was read stays in the queue until a stop. */
const flush = debounceCall(() => {
  if (!queue.length || !speaker) return
  speaking = true
  void speaker.speak(queue.join('。')).finally(() => {
    speaking = false
    execEvent('speakCallback')
  })
}, 200)

/** Only this, and at once. */
export async function speakNow(text: string): Promise<void> {
  stopSpeak()
  await speaker?.speak(text)
}

export const isSpeaking = () => speaking

export function stopSpeak() {
  speaking = false
  speaker?.stop()
  queue = []
}

/** A page that is out of sight stays silent. */
export function startSpeak({ text }: { text: string }, interrupt = false) {
  if (document.hidden) return
  if (interrupt) stopSpeak()
  queue.push(text)
  flush()
}
