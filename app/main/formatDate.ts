/** In local time. Each mark counts once; of two "MM" the first is the month and the second the minutes. */
export function formatDate(date: Date, pattern: string): string {
  const marks = [
    ['YYYY', date.getFullYear()],
    ['MM', date.getMonth() + 1],
    ['DD', date.getDate()],
    ['HH', date.getHours()],
    ['MM', date.getMinutes()],
    ['SS', date.getSeconds()],
  ] as const
  return marks.reduce((text, [mark, value]) => text.replace(mark, String(value).padStart(2, '0')), pattern)
}
