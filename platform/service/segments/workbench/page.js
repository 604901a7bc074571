// The member's day: what waits for him, and the way there.
{
  const approvals = '/sorrel-ec-iform/sso/caslogin/BpmCenter/BpmCenter'
  const pages = {
    todos: approvals,
    tasks: '/sorrel-ec-logger/zul-wh/tasks/index.html',
    news: '/sorrel-ec-announce/zul-wh/announcement/index.html',
    circle: '/sorrel-ec-feed/zul-wh/webWorkCircle/index.html',
  }
  const openCalendar = (data = {}) => tell({ type: 'openSchedule', data })
  /** The client's own calendar, else the page. */
  const toCalendar = isInClient
    ? { click: () => openCalendar() }
    : { href: '/sorrel-ec-schedule/zul-wh/schedule/index.html' }

  // The way out decides the element: with an href the tile is a link, without one a button that
  // runs click. toCalendar carries just one of the two, so the calendar tile differs inside and
  // outside the client.
  const tile = (name, count, icon_, { href, click }) =>
    h(
      href ? 'a' : 'button',
      { class: 'tile', href, click },
      icon(icon_),
      h('b', null, count),
      h('span', null, name),
    )

  const schedule = ({ id, title, place, startTime, endTime, allDay }) => {
    // The service gives times in seconds and Date.now gives milliseconds, hence the factor 1000
    // here and at the time shown below. The date passed on to the calendar stays in seconds.
    const isOver = endTime * 1000 < Date.now()
    return h(
      'button',
      {
        class: `row ${isOver ? 'over' : ''}`,
        click: () => openCalendar({ type: 'detail', id, date: startTime }),
      },
      h('span', { class: 'note when' }, allDay ? t('全天') : time(startTime * 1000)),
      h('span', { class: 'wide line' }, title),
      h('span', { class: 'note' }, place),
    )
  }
  const todo = ({ id, title, content, createdAt }) =>
    h(
      'a',
      { class: 'row', href: `${approvals}?todo=${id}` },
      h(
        'span',
        { class: 'wide' },
        h('span', { class: 'line' }, title),
        h('span', { class: 'note line' }, inOwnWords(content)),
      ),
      h('span', { class: 'note' }, moment(createdAt)),
    )
  // Draws at most six rows, although the tiles count the whole array: with nine to-dos the tile
  // says 9 and the list shows the first 6. An empty array gives the text in nothing instead of
  // rows.
  const list = (items, row, nothing) => box(...(items.length ? items.slice(0, 6).map(row) : [empty(nothing)]))

  const space = ({ tenant, name, isCurrent }) =>
    isCurrent
      ? h('span', { class: 'tag' }, name)
      : link(t('切换到{name}', { name }), () => tell({ type: 'CHANGE_SPACE', data: { tenantId: tenant } }))

  const themes = { default: t('浅色导航'), defaultDark: t('深色导航'), lake: t('湖蓝'), plum: t('紫色') }
  /** Of all pages this one dresses itself. */
  function wear({ theme }) {
    // The link element is found again by its id, and a missing one counts as an empty href, so a
    // look without a sheet leaves the head alone. From lake to plum the old link is removed and a
    // new one appended; from lake to defaultDark it is only removed, as that look has no sheet.
    const known = document.querySelector('#theme')
    if ((known?.getAttribute('href') ?? '') === theme) return
    known?.remove()
    if (theme) document.head.append(h('link', { id: 'theme', rel: 'stylesheet', href: theme }))
  }
  // The order matters: the service stores the choice and answers with the resulting look, the
  // client is told of it under its own field names, and the refresh then lets wear change the
  // sheet and marks the new swatch. If the request fails, the client hears nothing.
  async function chooseTheme(code) {
    const chosen = await ask('/workbench/theme', { code })
    const { currentTheme: color, theme: dtsTheme, textColor, pcEnable } = chosen
    tell({ type: 'THEME_UPDATE', data: { color, dtsTheme, textColor, pcEnable } })
    await refresh()
  }
  // Takes the current code first and returns the function that map needs, which then gets each
  // pair of code and name from themes.
  const swatch =
    current =>
    ([code, name]) =>
      button(name, () => chooseTheme(code), {
        id: `theme-${code}`,
        class: `swatch ${code}`,
        'aria-pressed': String(code === current),
      })

  const refresh = show(
    () => ask('/workbench/today'),
    ({ name, theme, spaces, appointments, todos, tasks, news }) => [
      wear(theme),
      bar(t('{name}，您好', { name }), h('span', { class: 'note' }, day(Date.now()))),
      h(
        'main',
        null,
        h(
          'div',
          { class: 'tiles' },
          tile(t('待我审批'), todos.length, 'rubber-stamp', { href: pages.todos }),
          tile(t('今日日程'), appointments.length, 'calendar-event', toCalendar),
          tile(t('未完成任务'), tasks, 'checkbox', { href: pages.tasks }),
          tile(t('未读公告'), news, 'speakerphone', { href: pages.news }),
        ),
        h(
          'div',
          { class: 'halves' },
          section(t('今日日程'), list(appointments, schedule, t('今天没有日程'))),
          section(t('待我审批'), list(todos, todo, t('没有待审批的事项'))),
        ),
        isInClient &&
          section(
            t('客户端外观'),
            box(h('div', { class: 'row' }, ...Object.entries(themes).map(swatch(theme.currentTheme)))),
          ),
        section(
          t('我的企业'),
          box(
            h(
              'div',
              { class: 'row' },
              ...spaces.map(space),
              h('span', { class: 'wide' }),
              link(t('退出登录'), () =>
                confirmed(t('退出登录'), t('确认要退出客户端的登录吗？'), t('退出登录'), () =>
                  tell({ type: 'LOGOUT' }),
                ),
              ),
            ),
          ),
        ),
      ),
    ],
  )
}
