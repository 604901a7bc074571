export type DigestRowStatus = 'waiting' | 'generating' | 'generated' | 'stop' | 'error'

/** What stays of a row over a closed panel. */
export interface DigestRowHistory {
  /** What the model wrote, or what went wrong. */
  result: string
  status: DigestRowStatus
  finishedTime: string
}

export const rowsOfPage = 5
export const pageOf = (row: number): number => Math.ceil((row + 1) / rowsOfPage)

const isOpen = (status: DigestRowStatus) => status === 'waiting' || status === 'generating'
export const isRunning = (rows: readonly DigestRowStatus[]): boolean => rows.some(isOpen)

/** One row at a time: the first that waits goes on when no other one runs. */
export function schedule(rows: readonly DigestRowStatus[]): readonly DigestRowStatus[] {
  const next = rows.indexOf('waiting')
  return next < 0 || rows.includes('generating') ? rows : rows.with(next, 'generating')
}

/** A row has ended; the next one after it begins in the same step. */
export function endRow(
  rows: readonly DigestRowStatus[],
  index: number,
  status: DigestRowStatus,
): readonly DigestRowStatus[] {
  const ended = rows.with(index, status)
  if (ended.includes('generating')) return ended
  const after = ended.indexOf('waiting', index)
  return after < 0 ? schedule(ended) : ended.with(after, 'generating')
}

/** Again: at once, or when the one that runs has ended. */
export const reloadRow = (rows: readonly DigestRowStatus[], index: number): readonly DigestRowStatus[] =>
  rows.with(index, rows.includes('generating') ? 'waiting' : 'generating')

export const stopAll = (rows: readonly DigestRowStatus[]): readonly DigestRowStatus[] =>
  rows.map(status => (isOpen(status) ? 'stop' : status))
export const continueAll = (rows: readonly DigestRowStatus[]): readonly DigestRowStatus[] =>
  schedule(rows.map(status => (status === 'stop' ? 'waiting' : status)))
