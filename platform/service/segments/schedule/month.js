// A month, with the appointments of each day in short lines.
{
  const weekday = format({ weekday: 'short' })
  const wholeDay = format({ dateStyle: 'full' })
  /** The day's number above its lines, and one of them, as the style has it. */
  const [numberHeight, lineHeight] = [28, 20]
  const betweenPresses = 250

  /** What has no room is counted in the last line. */
  function fit(cell) {
    const lines = [...cell.querySelectorAll('.entry')]
    const room = Math.max(1, Math.floor((cell.clientHeight - numberHeight) / lineHeight))
    const shown = lines.length > room ? room - 1 : lines.length
    lines.forEach((line, at) => (line.hidden = at >= shown))
    const more = cell.querySelector('.more')
    more.hidden = shown === lines.length
    more.textContent = t('还有 {count} 项', { count: lines.length - shown })
  }
  const room = new ResizeObserver(([{ target }]) => target.querySelectorAll('.cell').forEach(fit))

  function cellOf(date, list, isOther, { open, openDay, createOn }) {
    let waiting
    const lines = list.map(found =>
      entry(
        found,
        open,
        '',
        !found.allDay && h('span', null, `${time(found.startTime * 1000)} `),
        h('b', null, found.title),
      ),
    )
    return h(
      'div',
      {
        class: `cell ${isOther ? 'other' : ''} ${isSameDay(date, new Date()) ? 'today' : ''}`,
        // a second press means a new appointment; a key has none
        click({ detail }) {
          clearTimeout(waiting)
          if (detail < 2) waiting = setTimeout(() => openDay(date), detail && betweenPresses)
        },
        dblclick: () => createOn(date),
      },
      h('button', { type: 'button', class: 'number', 'aria-label': wholeDay(date) }, date.getDate()),
      ...lines,
      h('button', { type: 'button', class: 'more' }),
    )
  }

  /** `on` tells what a day holds. */
  function drawMonth(days, month, on, acts) {
    const main = h(
      'main',
      { class: 'monthly' },
      ...days.slice(0, 7).map(date => h('p', { class: 'note' }, weekday(date))),
      ...days.map(date => cellOf(date, on(date), date.getMonth() !== month, acts)),
    )
    room.disconnect()
    room.observe(main)
    return main
  }

  Object.assign(globalThis, { drawMonth })
}
