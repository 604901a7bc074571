// What pages say about times, and how they ask for them.
{
  const language = document.documentElement.lang

  const format = options => {
    const formatter = new Intl.DateTimeFormat(language, options)
    return date => formatter.format(date)
  }
  const time = format({ hour: '2-digit', minute: '2-digit', hourCycle: 'h23' })
  const day = format({ month: 'long', day: 'numeric', weekday: 'short' })
  const shortDay = format({ month: 'short', day: 'numeric' })
  const month = format({ month: 'long', year: 'numeric' })
  /** Dates and amounts, which the company writes in Chinese. */
  const inOwnWords = text =>
    language === 'en'
      ? text
          .replace('日至 ', '日 – ')
          .replace(/(\d+) 年 (\d+) 月(?! \d)/g, (_, year, at) => month(new Date(year, at - 1)))
          .replace(/(\d+) 月 (\d+) 日/g, (_, at, date) => shortDay(new Date(2000, at - 1, date)))
          .replace(/([\d,.]+) 元/g, '¥$1')
      : text
  const isSameDay = (one, other) => new Date(one).toDateString() === new Date(other).toDateString()
  /** When something happened: the time alone for today. */
  const moment = date => (isSameDay(date, Date.now()) ? time(date) : `${shortDay(date)} ${time(date)}`)

  /** From when to when an appointment lasts, by its seconds. */
  const period = ({ startTime, endTime, allDay }) => {
    const [start, end] = [startTime, endTime].map(seconds => seconds * 1000)
    if (allDay) return isSameDay(start, end) ? `${day(start)} ${t('全天')}` : `${day(start)} – ${day(end)}`
    return `${day(start)} ${time(start)} – ${isSameDay(start, end) ? '' : `${day(end)} `}${time(end)}`
  }

  const two = number => String(number).padStart(2, '0')
  /** As the fields for date and time want it. */
  const dayText = date => `${date.getFullYear()}-${two(date.getMonth() + 1)}-${two(date.getDate())}`
  const timeText = date => `${two(date.getHours())}:${two(date.getMinutes())}`

  /** Of the working day, in seconds: who plans at night means the next morning. */
  function nextHour() {
    const date = new Date()
    const hour = date.getHours() + 1
    return date.setHours(hour > 17 ? 24 + 9 : Math.max(9, hour), 0, 0, 0) / 1000
  }

  const clocks = Array.from({ length: 96 }, (_, at) => `${two(Math.floor(at / 4))}:${two((at % 4) * 15)}`)
  /** A field for a time of the day offers its quarters of an hour. */
  const clockField = ({ value, ...field }) => ({
    ...field,
    kind: 'select',
    class: 'clock',
    value,
    options: [...new Set([...clocks, value])].sort().map(text => [text, text]),
  })

  /** What begins later ends later, too. */
  const places = new WeakMap()
  document.addEventListener('focusin', ({ target }) => places.set(target, target.selectedIndex))
  document.addEventListener('change', ({ target }) => {
    const [start, end] = target.form?.querySelectorAll('.clock') ?? []
    if (target !== start || !end) return
    end.selectedIndex =
      (end.selectedIndex + target.selectedIndex - places.get(target) + clocks.length) % clocks.length
    places.set(target, target.selectedIndex)
  })

  Object.assign(globalThis, {
    format,
    time,
    day,
    shortDay,
    inOwnWords,
    isSameDay,
    moment,
    period,
    dayText,
    timeText,
    nextHour,
    clockField,
  })
}
