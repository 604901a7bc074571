type Range = readonly [startTime: number | '', endTime: number | '']

const daysBefore = (days: number) => (now: Date) =>
  new Date(now.getFullYear(), now.getMonth(), now.getDate() - days)

/** The same day of the month before. The last days of a month that has more of them count back from its end. */
function monthBefore(now: Date): Date {
  const [year, month, day] = [now.getFullYear(), now.getMonth(), now.getDate()]
  const [before, own] = [new Date(year, month, 0).getDate(), new Date(year, month + 1, 0).getDate()]
  const isLast = day === own
  const wanted = day <= before ? day : isLast ? before : before - (own - day)
  return new Date(year, month - 1, wanted)
}

const upToToday = (start: (now: Date) => Date) => (): Range => {
  const now = new Date()
  return [start(now).getTime(), new Date(now).setHours(23, 59, 59, 0)]
}

/** The ranges that a saved plan names by their codes. */
export const getTodoTimeRanges = (): { code: string; getTime: () => Range }[] => [
  { code: '0', getTime: () => ['', ''] },
  { code: '1', getTime: upToToday(daysBefore(7)) },
  { code: '2', getTime: upToToday(daysBefore(14)) },
  { code: '3', getTime: upToToday(monthBefore) },
]
