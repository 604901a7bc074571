/** Whole numbers below a limit that look random, and are the same in every run with the same seed. */
export function randomNumbers(seed = 1) {
  let state = seed
  return (below: number) => {
    state = (Math.imul(state, 1_103_515_245) + 12_345) & 0x7fffffff
    return Math.floor((state / 0x80000000) * below)
  }
}
