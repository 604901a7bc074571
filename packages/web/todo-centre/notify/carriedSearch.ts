/** What is looked for goes along from one account for notices to the other, and no further. */
let carried = ''

export function carrySearch(text: string): void {
  carried = text
  // the other pane takes the place of this one in the same turn
  queueMicrotask(() => (carried = ''))
}

export const takeSearch = (): string => carried
