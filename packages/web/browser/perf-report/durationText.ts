/** Milliseconds: 61000 → "1 min", 1500 → "1.50 s", 12 → "12 ms". */
export function durationText(milliseconds: number): string {
  // Both bounds are exclusive: 60000 still gives "60.00 s", and 1000 gives "1000 ms".
  if (milliseconds > 60_000) return `${(milliseconds / 60_000).toFixed(0)} min`
  if (milliseconds > 1000) return `${(milliseconds / 1000).toFixed(2)} s`
  return `${milliseconds.toFixed(0)} ms`
}
