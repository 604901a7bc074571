import { systemClock } from '#common/clock'
import { type Launched, launch } from '../../launch'
import WaitView from './WaitView.vue'

export interface WaitLook {
  loadingText?: string
  /** CSS lengths. */
  width?: string
  height?: string
  /** The user cannot dismiss it. */
  isLasting?: boolean
}

let overlay: Launched<WaitLook> | undefined

/** The page's one wait overlay. */
export const loadingControl = {
  /** While it is open, only the given values change. */
  show({ propsData = {} }: { propsData?: WaitLook } = {}) {
    const given = Object.fromEntries(Object.entries(propsData).filter(([, value]) => value !== undefined))
    if (overlay) return overlay.update(given)
    overlay = launch(WaitView, given, { closed: () => (overlay = undefined) })
  },
  close: () => overlay?.close(),
}

const waitsFrom = 400

/** Shows the overlay while `work` goes on, unless that is quick. Tells whether the user has dismissed it. */
export async function waitInSight(work: Promise<unknown>): Promise<boolean> {
  let isShown = false
  const stop = systemClock.after(waitsFrom, () => {
    isShown = true
    loadingControl.show()
  })
  await Promise.allSettled([work])
  stop()
  if (!isShown) return false
  const isDismissed = !overlay
  loadingControl.close()
  return isDismissed
}
