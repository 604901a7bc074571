/** So many clicks after the first one, each at most so many milliseconds after the one before, open the developer tools. */
const CLICKS = 6
const LONGEST_GAP = 1000

/** For support staff; whoever clicks so often means it. */
export function countClicks(act: () => void) {
  let [last, count] = [-Infinity, 0]
  return (now: number) => {
    count = now - last < LONGEST_GAP ? count + 1 : 0
    last = now
    if (count < CLICKS) return
    count = 0
    act()
  }
}
