import { systemClock } from '#common/clock'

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
      picture.addEventListener('load', () => isWanted && found())
      picture.addEventListener('error', () => isWanted && look(later))
      picture.src = address
    })
  }
  look(pauses)

  return () => {
    isWanted = false
    cancel()
  }
}
