import type { Page } from 'puppeteer-core'

/**
 * Scrolls by 200 px in each frame until the message is drawn. A slow frame has waited for a second turn of the screen;
 * in a standing one the list was at its edge and waited for a page.
 */
export async function scrollTo(page: Page, messageId: string, step: -200 | 200) {
  const sum = { moving: 0, standing: 0, slow: 0, stops: 0, isThere: false }
  // the driver does not wait for ever
  const someFrames = (before: typeof sum) =>
    page.evaluate(
      async (counts, id, pixels) => {
        const frame = () => new Promise<number>(requestAnimationFrame)
        const list = document.querySelector('.message-scroll')!
        let [time, wasMoving] = [await frame(), true]
        for (let turn = 0; turn < 1000 && !counts.isThere; turn++) {
          const { scrollTop } = list
          list.scrollTop += pixels
          const isMoving = Math.abs(list.scrollTop - scrollTop) > 1
          const now = await frame()
          counts[isMoving ? 'moving' : 'standing']++
          if (wasMoving && !isMoving) counts.stops++
          if (now - time > 25) counts.slow++
          counts.isThere = Boolean(document.getElementById(id))
          ;[time, wasMoving] = [now, isMoving]
        }
        return counts
      },
      before,
      messageId,
      step,
    )
  const begin = performance.now()
  while (!sum.isThere) {
    const { moving } = sum
    Object.assign(sum, await someFrames(sum))
    if (sum.moving === moving) throw new Error(`the list does not come to ${messageId}`)
  }
  return { ...sum, seconds: (performance.now() - begin) / 1000 }
}
