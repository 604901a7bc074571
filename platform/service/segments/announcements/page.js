// The company's announcements. One that is opened is read.
{
  const service = '/sorrel-ec-announce/announcements'
  let opened

  const toggle =
    ({ id, isRead }) =>
    async () => {
      // One id is kept, so opening a second card closes the first, and a click on the open card
      // closes it.
      opened = opened === id ? undefined : id
      if (!isRead) await ask(`${service}/read`, { id })
      await refresh()
    }
  const card = found => {
    const { id, title, content, createdAt, isRead } = found
    const isOpen = id === opened
    return box(
      h(
        'button',
        {
          class: 'row',
          id: `news-${id}`,
          'aria-expanded': String(isOpen),
          // If marking or reloading fails, the message is shown and the card is not redrawn,
          // although the opened id has already changed.
          click: () => toggle(found)().catch(({ message }) => say(message)),
        },
        !isRead && h('i', { class: 'dot', role: 'img', 'aria-label': t('未读') }),
        h(
          'span',
          { class: 'wide' },
          h('b', { class: 'line' }, title),
          !isOpen && h('span', { class: 'note line' }, content),
        ),
        h('span', { class: 'note' }, moment(createdAt)),
      ),
      isOpen && h('p', { class: 'text' }, content),
    )
  }
  // show returns the function that loads and draws again; toggle calls it so that a card just read
  // loses its dot.
  const refresh = show(
    () => ask(`${service}/list`),
    list => [bar(t('企业公告')), h('main', null, ...(list.length ? list.map(card) : [empty(t('暂无公告'))]))],
  )
}
