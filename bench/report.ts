/** One line for a measurement: its figure, its bar, and whether the bar is met. */
export function report(what: string, figure: number, bar: number, unit = 'ms') {
  const round = (value: number) => (value < 10 ? Number(value.toFixed(2)) : Math.round(value))
  const verdict = figure <= bar ? '✓' : '✗'
  console.log(`  ${verdict} ${what}: ${round(figure)} ${unit} (bar ${bar} ${unit})`)
}

/** The middle time of several runs in milliseconds: one disturbed run does not count. */
export async function time(run: () => unknown, runs = 9) {
  const times: number[] = []
  for (let turn = 0; turn < runs; turn++) {
    const begin = performance.now()
    await run()
    times.push(performance.now() - begin)
  }
  return times.sort((a, b) => a - b)[Math.floor(runs / 2)]!
}

/** What so many of 100 stay within. */
export const within = (share: number, times: number[]) =>
  times.toSorted((one, other) => one - other)[Math.ceil((times.length * share) / 100) - 1]!
