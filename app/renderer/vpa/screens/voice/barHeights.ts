const bars = 22

/** How high each bar of the wave stands, in px: loud in the middle, quiet at the ends. */
export const barHeights = (volume: number, random = Math.random): number[] =>
  Array.from({ length: bars }, (_, index) => {
    const distance = Math.abs(index - bars / 2)
    const heard = distance < 5.5 && volume < 0.3 ? volume + 0.3 : volume
    const height = Math.min(50, Math.max(5, heard * Math.ceil(3 * (1 - distance / 11))))
    return Math.floor(height > 40 ? height - random() * 10 : height)
  })
