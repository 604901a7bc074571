import { systemClock } from '#common/clock'
import { hasRoomFor } from './guardPictures'

/** In milliseconds. A picture that has not come by then is taken to be gone. */
const pauses = [5000, 15_000, 45_000]

/** Looks for a picture that could not be had, and calls back when it can. What it returns ends that. */
export function awaitPicture(address: string, found: () => void): () => void {
  let isWanted = true
  let cancel = () => {}

  function look([pause, ...later]: readonly number[]) {
    if (pause === undefined) return
    cancel = systemClock.after(pause, () => {
      const picture = new Image()
      const goOn = () => isWanted && look(later)
      // one that the page refuses to show comes all the same while nobody sees it
      picture.addEventListener('load', () => (hasRoomFor(picture) ? isWanted && found() : goOn()))
      picture.addEventListener('error', goOn)
      picture.src = address
    })
  }
  look(pauses)

  return () => {
    isWanted = false
    cancel()
  }
}
