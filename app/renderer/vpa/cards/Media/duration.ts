const two = (value: number) => String(value).padStart(2, '0')

/** 65 s are 1'05". Nothing below a second, and nothing for a sound that does not tell its length. */
export function durationText(duration: number): string {
  const seconds = Math.floor(duration)
  if (!(seconds >= 1 && seconds < Infinity)) return ''
  const [hours, minutes, rest] = [Math.floor(seconds / 3600), Math.floor(seconds / 60) % 60, seconds % 60]
  if (hours) return `${hours}:${two(minutes)}'${two(rest)}"`
  return minutes ? `${minutes}'${two(rest)}"` : `${rest}"`
}
