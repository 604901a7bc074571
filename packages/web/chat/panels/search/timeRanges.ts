/** How far back messages are loaded, in calendar months; from a day of the user's choice without any. */
export const timeRanges = [
  { id: 'month', name: '近一个月', months: 1 },
  { id: 'halfYear', name: '近半年', months: 6 },
  { id: 'year', name: '近一年', months: 12 },
  { id: 'custom', name: '自定义', months: 0 },
] as const

export type TimeRange = (typeof timeRanges)[number]

/** The first moment of the day so many months ago. A day that its month does not have falls into the next one. */
export const monthsBefore = (months: number, now = new Date()): number =>
  new Date(now.getFullYear(), now.getMonth() - months, now.getDate()).getTime()
