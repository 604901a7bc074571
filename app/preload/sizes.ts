/**
 * Writes byte counts as text and estimates how much a value holds, in steps of 1024.
 */
const kilo = 1024
const mega = kilo * 1024
const giga = mega * 1024

/** Bytes as text. */
export function format(bytes: number): string {
  // Each limit belongs to the next unit: 1023 gives '1023B', 1024 gives '1.000K'.
  if (bytes < kilo) return `${bytes}B`
  if (bytes < mega) return `${(bytes / kilo).toFixed(3)}K`
  if (bytes < giga) return `${(bytes / mega).toFixed(3)}M`
  return `${(bytes / giga).toFixed(3)}G`
}

/**
 * The number alone, without a unit: `btok(1536)` is '1.5', and no value counts as 0.
 */
const divided =
  (by: number) =>
  (value = 0): string =>
    (value / by).toFixed(1)

export const btok = divided(kilo)
export const btom = divided(mega)
export const btog = divided(giga)

const sizeOfPlain = { boolean: () => 4, number: () => 8, string: (text: string) => text.length * 2 }

/** Roughly what a value takes, in bytes. What it holds more than once counts once. */
export function sizeof(value: unknown): number {
  // Compared by identity, which also ends the walk in circular data.
  const counted = new Set<object>()
  const waiting = [value]
  let size = 0
  while (waiting.length) {
    const each = waiting.pop()
    const type = typeof each
    if (type in sizeOfPlain) size += sizeOfPlain[type as 'string'](each as string)
    if (typeof each !== 'object' || each === null || counted.has(each)) continue
    counted.add(each)
    // Inherited ones too.
    for (const key in each) {
      // Array indexes cost nothing; `{ a: 1 }` is 2 for the key and 8 for the number.
      if (!Array.isArray(each)) size += key.length * 2
      waiting.push((each as Record<string, unknown>)[key])
    }
  }
  return size
}
