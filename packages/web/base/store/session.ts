import { defineStore } from 'pinia'
import { ref, watch } from 'vue'
import { whenIdle } from '#common/idle'

/** What the main window's frame shows of the session. */
export const useSessionStore = defineStore('session', () => {
  /** The member on show was signed in at the end of the last start; the service has yet to let him in again. */
  const isReturning = ref(false)
  /** It did not answer when it was asked last. */
  const isUnanswered = ref(false)
  /** The member is being signed out. What still comes for him must not bring him back. */
  const isLeaving = ref(false)
  /** There are conversations here to show before the message service has been asked. */
  const hasStored = ref(false)
  /** They are being read, for a frame that would else be drawn twice: empty, and a moment later with them. */
  const isAwaitingStored = ref(false)
  /** The login at the message service has been asked for; the conversations can be shown. */
  const imLoginFinished = ref(false)
  const unreadTotalNum = ref(0)
  const unreadAiTotalNum = ref(0)
  /** The screen is being cast: notices may be unwelcome. */
  const casting = ref(false)

  return {
    isReturning,
    isUnanswered,
    isLeaving,
    hasStored,
    isAwaitingStored,
    imLoginFinished,
    unreadTotalNum,
    unreadAiTotalNum,
    casting,
  }
})

/** Resolves when the service has let the member in: at once, unless he returns. */
export async function admitted(): Promise<void> {
  const session = useSessionStore()
  if (session.isReturning) await new Promise(done => watch(() => session.isReturning, done, { once: true }))
}

/** Resolves when the conversations of the last time are drawn: at once, when none are awaited. */
export async function storedShown(): Promise<void> {
  const session = useSessionStore()
  if (!session.isAwaitingStored) return
  await new Promise(done => watch(() => session.isAwaitingStored, done, { once: true }))
  await new Promise(whenIdle)
}
