import { setTimeout as sleep } from 'node:timers/promises'
import type { BrelWindow } from '#main/types'
import type { Screens } from '#runtime/types'

const stepTime = 20

/** The window goes where the mouse goes, until the answered function is called or the window closes. */
export function followCursor({ nativeWindow }: BrelWindow, screens: Pick<Screens, 'cursor'>): () => void {
  let isFollowing = true
  const follow = async () => {
    const start = await screens.cursor()
    const { x, y } = nativeWindow.bounds
    while (isFollowing && !nativeWindow.closed) {
      const cursor = await screens.cursor()
      const next = { x: x + cursor.x - start.x, y: y + cursor.y - start.y }
      if (next.x !== nativeWindow.bounds.x || next.y !== nativeWindow.bounds.y) {
        await nativeWindow.setBounds(next)
      }
      await sleep(stepTime)
    }
  }
  void follow()
  return () => (isFollowing = false)
}
