// An appointment as it stands in a day.
{
  // The place in the list is the answer: 0 waiting, 1 accepted and without a mark, 2 refused. No
  // answer at all falls back to no class.
  const looks = ['waiting', '', 'refused']

  // The start is part of the element's id because a weekly appointment can stand on several days
  // in view. The calendar finds an entry by the part before it.
  const entry = (found, open, style, ...lines) =>
    h(
      'button',
      {
        type: 'button',
        id: `at-${found.id}-${found.startTime}`,
        class: `entry ${looks[found.answer] ?? ''} ${found.elsewhere ? 'elsewhere' : ''}`,
        style,
        title: `${found.title} ${period(found)}`,
        // The press must not reach the day beneath, which would begin a new appointment or open
        // that day.
        click: event => (event.stopPropagation(), open(found)),
      },
      h('p', null, ...lines),
    )

  Object.assign(globalThis, { entry })
}
