const [shortest, step, widest, letter] = [46, 16, 396, 14]

/** A second more is a step up to ten seconds; after that ten seconds are. */
function widthOf(seconds: number): number {
  if (!Number.isInteger(seconds) || seconds <= 2 || seconds > 60) return shortest
  const steps = seconds > 10 ? 8 + Math.ceil((seconds - 10) / 10) : seconds - 2
  return shortest + steps * step
}

/** Of the content, in pixels: by the length of the recording, or of what it says. */
export const bubbleWidth = (duration: unknown, text = ''): number =>
  Math.max(widthOf(Number(duration)), Math.min(text.length * letter, widest))
