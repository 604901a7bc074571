/** How long to wait before each further try, in ms: twice as long every time, and `longest` in the end. */
export function growingPause(first: number, longest: number) {
  let coming = first
  return {
    next() {
      const pause = coming
      coming = Math.min(coming * 2, longest)
      return pause
    },
    /** It has worked: the next failure is a first one. */
    reset: () => void (coming = first),
  }
}
