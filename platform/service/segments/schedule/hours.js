// Days side by side, each with its hours.
{
  // In pixels. Positions, the height of a day and the reading of a press all rest on it, so they
  // stay in step when it changes.
  const hourHeight = 44
  const daySeconds = 86_400
  const weekday = format({ weekday: 'short' })

  /** Those at the same time stand side by side. */
  function inColumns(list) {
    // A group is a run of appointments linked by overlap, and its end is the latest end so far.
    // The list has to come in order of start, since only the last group is looked at. One that
    // begins just as the group ends opens a new group.
    const groups = []
    for (const found of list) {
      const last = groups.at(-1)
      if (last && found.startTime < last.end) {
        last.items.push(found)
        last.end = Math.max(last.end, found.endTime)
      } else groups.push({ items: [found], end: found.endTime })
    }
    return groups.flatMap(({ items }) => {
      const ends = []
      const placed = items.map(found => {
        // Takes the first column whose last appointment is over, else a new one. With 9:00–10:00,
        // 9:30–11:00 and 10:30–12:00, the third goes back to column 0, so the group needs two
        // columns.
        const free = ends.findIndex(end => end <= found.startTime)
        const column = free < 0 ? ends.length : free
        ends[column] = found.endTime
        return { found, column }
      })
      // The number of columns is known only once the whole group is placed, so it is added in a
      // second pass.
      return placed.map(one => ({ ...one, columns: ends.length }))
    })
  }

  /** Where the line of the present time stands in its day. */
  const placeOfNow = () => `${((Date.now() - new Date().setHours(0, 0, 0, 0)) / 3_600_000) * hourHeight}px`
  // The line is looked up at each tick because drawing anew replaces it, and a view without today
  // has none.
  setInterval(() => {
    const line = document.querySelector('.now')
    if (line) line.style.top = placeOfNow()
  }, 60_000)

  function column(date, list, { open, create }) {
    const start = date / 1000
    const entries = inColumns(list.filter(({ allDay }) => !allDay)).map(({ found, column: at, columns }) => {
      // What began before this day starts at the top, and what runs on past it is cut at 24 hours.
      // From 9:00 to 10:30 the top is 396 and the bottom 462, leaving a height of 64 after the gap
      // of 2. Short ones keep at least 18.
      const top = (Math.max(0, found.startTime - start) / 3600) * hourHeight
      const bottom = (Math.min(daySeconds, found.endTime - start) / 3600) * hourHeight
      const place = `top:${top}px;height:${Math.max(18, bottom - top - 2)}px;left:${(at / columns) * 100}%;width:calc(${100 / columns}% - 2px)`
      return entry(
        found,
        open,
        place,
        h('b', null, found.title),
        h('span', null, ` ${time(found.startTime * 1000)} ${found.place}`),
      )
    })
    const line = isSameDay(date, new Date()) && h('i', { class: 'now', style: `top:${placeOfNow()}` })
    const press = ({ offsetY }) => {
      // Rounds down to the half hour: a press at 410 pixels gives 18 halves, thus 9:00. The new
      // appointment is proposed with an hour's length.
      const startTime = start + Math.floor((offsetY / hourHeight) * 2) * 1800
      create({ startTime, endTime: startTime + 3600 })
    }
    return h('div', { class: 'day', click: press }, line, ...entries)
  }

  // Whole-day appointments stand here under the date, as they have no place among the hours.
  const head = (date, list, open) =>
    h(
      'div',
      { class: `head ${isSameDay(date, new Date()) ? 'today' : ''}` },
      h('p', null, `${weekday(date)} `, h('b', null, date.getDate())),
      ...list.filter(({ allDay }) => allDay).map(found => entry(found, open, '', h('b', null, found.title))),
    )

  /** `on` tells what a day holds. */
  function drawHours(days, on, acts) {
    // Must be read before the new main enters the page, as it tells whether hours were already on
    // view.
    const isFirst = !document.querySelector('.hourly')
    const hours = Array.from({ length: 23 }, (_, hour) =>
      h('span', { style: `top:${(hour + 1) * hourHeight}px` }, `${hour + 1}:00`),
    )
    const main = h(
      'main',
      { class: 'hourly', style: `--days:${days.length}` },
      h('div', { class: 'heads' }, h('span'), ...days.map(date => head(date, on(date), acts.open))),
      h(
        'div',
        { class: 'days', style: `height:${24 * hourHeight}px` },
        h('div', { class: 'hours' }, ...hours),
        ...days.map(date => column(date, on(date), acts)),
      ),
    )
    // the working day first, if the present hour is in it; later it stays where the visitor has left it
    if (isFirst)
      queueMicrotask(() => {
        // Waits for a microtask because main is only returned below, and an element outside the
        // page can neither scroll nor be measured. The first position is 344, just above 8:00.
        main.scrollTo(0, 8 * hourHeight - 8)
        const now = main.querySelector('.now')
        const place = now?.getBoundingClientRect().top
        const shown = main.querySelector('.heads').getBoundingClientRect().bottom
        // Without today in view, now is null and place undefined. Both comparisons are then false,
        // so scrollIntoView is not reached.
        if (place < shown || place > innerHeight - hourHeight) now.scrollIntoView({ block: 'center' })
      })
    return main
  }

  Object.assign(globalThis, { drawHours })
}
