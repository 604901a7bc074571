// When somebody is busy today, and the way to an appointment with him.
{
  const add = `${location.origin}${service}/add.html`
  const close = () => tell({ type: 'close' })
  function draw(who, list) {
    const { userName: name, avatar: photo } = who
    const rows = list.map(({ startTime, endTime, allDay }) =>
      h(
        'p',
        { class: 'row' },
        allDay ? t('全天') : `${time(startTime * 1000)} – ${time(endTime * 1000)}`,
        h('span', { class: 'note' }, t('忙碌')),
      ),
    )
    return [
      bar(
        h('div', { class: 'wide guest' }, face({ name, photo }), h('h1', null, name)),
        mainButton(t('新建日程'), () =>
          tell({ type: 'PCTXLAddSchedule', data: { url: add, people: [who] } }),
        ),
        iconButton('x', t('关闭'), close),
      ),
      h(
        'main',
        null,
        section(t('今天'), box(...(rows.length ? rows : [empty(t('{name}今天没有安排', { name }))]))),
      ),
    ]
  }
  hear({
    openScheduleBusyPage({ data: [who] }) {
      const [{ id }] = invitedOf([who])
      show(
        () => ask(`${service}/busy?member=${id}`),
        list => draw(who, list),
      )
    },
  })
  onEscape(close)
  tell({ type: 'onLoad' })
}
