// A field for a day, with its month to choose from: the browser's own would speak the browser's language.
{
  const monthName = format({ year: 'numeric', month: 'long' })
  const weekday = format({ weekday: 'narrow' })
  const wholeDay = format({ dateStyle: 'full' })
  // `Date` carries what overflows into the next or previous month, so a day of 0 is the last of
  // the month before.
  const away = (date, days, months = 0) =>
    new Date(date.getFullYear(), date.getMonth() + months, date.getDate() + days)

  /** However the parts of a date are kept apart. */
  function dayIn(text) {
    const [, year, month, date] = /^(\d{4})\D(\d{1,2})\D(\d{1,2})\D?$/.exec(text.trim()) ?? []
    const day = new Date(year, month - 1, date)
    // February 30 rolls over into March and fails this check. Text that does not match gives NaN,
    // which equals nothing, and so ends up undefined too.
    return day.getMonth() === month - 1 ? day : undefined
  }

  /** What begins later does not end before. */
  function moveEnd(start) {
    // Later date fields of the same form, in document order, are pulled up to this one. Values are
    // compared as text, so they need the year first and padded months and days.
    const fields = [...(start.form?.querySelectorAll('.date') ?? [])]
    for (const end of fields.slice(fields.indexOf(start) + 1))
      if (end.value && end.value < start.value) end.value = start.value
  }

  const steps = { ArrowLeft: -1, ArrowRight: 1, ArrowUp: -7, ArrowDown: 7 }

  /** Gives a field of text its month. */
  function withMonth(label) {
    const input = label.querySelector('input')
    input.placeholder = t('选择日期')
    const month = h('div', {
      class: 'month',
      popover: 'auto',
      // within a label it would count as one on the field
      click: event => event.preventDefault(),
    })

    function choose(day) {
      input.value = dayText(day)
      // A value set by script fires no event; this one sets off the check and `moveEnd` below.
      input.dispatchEvent(new Event('change'))
      month.hidePopover()
      input.focus()
    }

    // Builds the month anew around `shown` and returns its button. The old buttons are gone
    // afterwards, so callers who had the focus among them must set it again.
    function draw(shown) {
      const first = away(shown, 1 - shown.getDate())
      // `getDay` counts from Sunday as 0: a month that begins on a Sunday goes back 6 days, one
      // that begins on a Monday none. Even 6 days and 31 more fit into the 42 of six weeks.
      const monday = away(first, -((first.getDay() + 6) % 7))
      const days = Array.from({ length: 42 }, (_, at) => away(monday, at))
      // Counts from the first of the month, as one month after January 31 would overflow into
      // March.
      const turn = (name, title, months) =>
        iconButton(name, title, () => draw(away(first, 0, months)).focus())
      const entries = days.map(day =>
        h(
          'button',
          {
            type: 'button',
            class: day.getMonth() === shown.getMonth() ? '' : 'other',
            tabindex: isSameDay(day, shown) ? 0 : -1,
            'aria-label': wholeDay(day),
            'aria-pressed': String(dayText(day) === input.value),
            ...(isSameDay(day, new Date()) && { 'aria-current': 'date' }),
            click: () => choose(day),
            keydown(event) {
              if (!Object.hasOwn(steps, event.key)) return
              event.preventDefault()
              // A step past the end of the month draws the next one.
              draw(away(day, steps[event.key])).focus()
            },
          },
          day.getDate(),
        ),
      )
      month.replaceChildren(
        h(
          'header',
          null,
          turn('chevron-left', t('上个月'), -1),
          h('b', null, monthName(shown)),
          turn('chevron-right', t('下个月'), 1),
        ),
        h(
          'div',
          { class: 'dates' },
          ...days.slice(0, 7).map(day => h('span', null, weekday(day))),
          ...entries,
        ),
      )
      return month.querySelector('[tabindex="0"]')
    }

    function open() {
      const focused = draw(dayIn(input.value) ?? new Date())
      // Has to be shown before it is measured, for a hidden popover has no size. It goes above the
      // field if there is no room below, and keeps 4 pixels from the edges.
      month.showPopover()
      const { left, top, bottom } = input.getBoundingClientRect()
      const { offsetWidth, offsetHeight } = month
      const fitsBelow = bottom + 4 + offsetHeight <= innerHeight
      month.style.left = `${Math.max(4, Math.min(left, innerWidth - offsetWidth - 4))}px`
      month.style.top = `${fitsBelow ? bottom + 4 : Math.max(4, top - 4 - offsetHeight)}px`
      return focused
    }

    input.addEventListener('click', open)
    // what is typed needs no month beside it
    input.addEventListener('input', () => month.hidePopover())
    input.addEventListener('keydown', event => {
      // the way on leads to the next field
      if (event.key === 'Tab') month.hidePopover()
      if (event.key !== 'ArrowDown') return
      event.preventDefault()
      // The arrow moves the focus into the month; a click leaves it in the field for typing.
      open().focus()
    })
    input.addEventListener('change', () => {
      const day = dayIn(input.value)
      // The form refuses a field with such a message but words the fault itself. An empty field
      // passes here.
      input.setCustomValidity(day || !input.value ? '' : 'no day')
      if (!day) return
      input.value = dayText(day)
      moveEnd(input)
    })
    label.append(month)
    return label
  }

  Object.assign(globalThis, { withMonth })
}
