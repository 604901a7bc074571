// The appointments of the day, on the desktop. By its link the client loads the page anew, signed in.
{
  show(
    async () => {
      // setHours returns milliseconds of local midnight, while appointments are asked for and
      // answered in seconds. Hence the division here and the factor of 1000 wherever a time is
      // shown.
      const start = new Date().setHours(0, 0, 0, 0) / 1000
      return { start, list: await ask(`${service}/appointments?from=${start}&to=${start + 86_400}`) }
    },
    ({ start, list }) => {
      // Answer 2 means refused, and such appointments are dropped. One's own, which may carry no
      // answer, stay.
      const rows = list
        .filter(({ answer }) => answer !== 2)
        .map(({ title, place, startTime, endTime, allDay }) => {
          const times = allDay ? t('全天') : `${time(startTime * 1000)} – ${time(endTime * 1000)}`
          const about = [times, place].filter(Boolean).join(' · ')
          return h(
            'div',
            { class: 'row' },
            h(
              'div',
              { class: 'wide' },
              h('b', { class: 'line' }, title || t('忙碌')),
              h('span', { class: 'note line' }, about),
            ),
          )
        })
      // The present time in the address makes it differ from the one already open, so a press is a
      // real navigation.
      const reload = h('a', { class: 'link', href: `?type=reload&t=${Date.now()}` }, t('刷新'))
      return [
        bar(day(start * 1000), reload),
        h('main', null, ...(rows.length ? rows : [empty(t('今天没有日程'))])),
      ]
    },
  )
}
