// An application of the company: something to read, to ask for, or to note.
{
  const here = location.pathname
  const approvals = '/sorrel-ec-iform/sso/caslogin/BpmCenter/BpmCenter'
  const marks = { 上班: [t('上班'), t('上班打卡')], 下班: [t('下班'), t('下班打卡')] }

  /** Applications that a text names in quotes are a press away. */
  const linked = (text, links) =>
    text
      .split(/(?<=“)([^”]+)(?=”)/)
      .map(part => (Object.hasOwn(links, part) ? h('a', { href: links[part] }, t(part)) : part))
  const article =
    links =>
    ({ cells: [title], text }) =>
      box(h('h1', { class: 'text' }, t(title)), h('p', { class: 'text' }, ...linked(t(text), links)))

  function entry({ id, text, state, ts }) {
    const about = h('span', { class: 'wide text' }, marks[text]?.[0] ?? inOwnWords(text))
    const when = h('span', { class: 'note' }, moment(ts))
    if (!state) return h('div', { class: 'row' }, about, when)
    return h('a', { class: 'row', href: `${approvals}?todo=${id}` }, about, stateTag(state), when)
  }

  const add = async values => {
    await ask(`${here}/notes`, { values })
    await refresh()
  }
  /** The button for the evening comes where the one for the morning was: a second press must not end the day. */
  function mark(next) {
    const [, name] = marks[next]
    if (next === '上班') return add({})
    return confirmed(name, t('每天只能打一次下班卡，现在打卡吗？'), name, () => add({}))
  }
  /** No answer is suggested. */
  function write(title, { fields: asked }) {
    const fields = askedFields(asked).map(field => ({ ...field, value: '' }))
    openForm({ title, fields, submitText: t('提交'), submit: add })
  }

  /** Rooms have a day of which one sees when they are taken. */
  let date = dayText(new Date())
  const turn = days => () => {
    const shown = new Date(`${date}T00:00`)
    date = dayText(new Date(shown.setDate(shown.getDate() + days)))
    return refresh()
  }
  const room =
    apply =>
    ({ name, taken }) => {
      const times = taken.map(({ from, to, who }) =>
        h('span', { class: 'tag' }, `${time(from)}–${time(to)} ${who}`),
      )
      const free = h('span', { class: 'note' }, t('全天空闲'))
      return h(
        'button',
        { class: 'row', click: () => apply({ 会议室: name, 日期: date }) },
        h('span', { class: 'wide' }, t(name)),
        h('span', { class: 'actions' }, ...(times.length ? times : [free])),
      )
    }
  const rooms = (list, apply) =>
    section(
      [
        day(new Date(`${date}T00:00`)),
        h(
          'span',
          null,
          iconButton('chevron-left', t('前一天'), turn(-1)),
          iconButton('chevron-right', t('后一天'), turn(1)),
        ),
      ],
      box(...list.map(room(apply))),
    )

  const deeds = { claim: t('去报销'), join: t('报名'), leave: t('取消报名') }
  /** What a list says, with its dates and amounts as the reader knows them. */
  const told = text => inOwnWords(t(text))
  /** What is behind a line of a list. */
  function drawRow({ cells, facts: more = [], text, act }, columns, links) {
    const back = () => (openWithin(), refresh())
    const deed =
      act && mainButton(deeds[act.kind], act.href ? () => location.assign(act.href) : () => join(cells[0]))
    return [
      openedBar(told(cells[columns.indexOf('标题')] ?? cells[0]), back, deed),
      h(
        'main',
        null,
        box(
          facts(
            [...columns.map((name, at) => [name, cells[at]]), ...more].map(([name, value]) => [
              t(name),
              told(value),
            ]),
          ),
        ),
        text && box(h('p', { class: 'text' }, ...linked(text, links))),
      ),
    ]
  }
  async function join(course) {
    await ask('/static/apps/training/join', { course })
    await refresh()
  }

  /** A list whose lines open, or articles that one reads at once. */
  function reading({ columns, rows = [], links }) {
    if (!columns) return rows.map(article(links))
    const paths = rows.map(({ href, facts: more, text }, at) => href ?? ((more || text) && `#${at + 1}`))
    const lines = rows.map(({ cells }) => cells.map(told))
    return [box(table({ columns: columns.map(name => t(name)), rows: lines, links: paths }))]
  }

  /** Some pages lead here with what is to be asked for. */
  let given = address.get('invoice') && Object.fromEntries(address)

  function draw(found) {
    const { code, fields, journal, next, entries = [], columns, rows } = found
    const title = t(found.title)
    document.title = title
    const row = columns && rows[opened() - 1]
    if (row) return drawRow(row, columns, found.links)

    const apply = values => requestForm({ code, name: title, fields, values }, () => refresh())
    if (given) {
      const values = given
      queueMicrotask(() => apply(values))
      given = undefined
      // a page that is loaded anew does not ask again
      history.replaceState(null, '', here)
    }
    const act =
      (fields && mainButton(t('新建申请'), () => apply(found.rooms && { 日期: date }))) ||
      (marks[next] && mainButton(marks[next][1], () => mark(next))) ||
      (next && mainButton(t('填写'), () => write(journal.title ?? title, journal)))
    const nothing = (fields && t('还没有提交过申请')) || (journal && t('还没有记录')) || t('暂无内容')
    const parts = [
      found.rooms && rooms(found.rooms, apply),
      journal?.about && article({})({ cells: [journal.title], text: journal.about }),
      entries.length > 0 && box(...entries.map(entry)),
      ...reading(found),
    ].filter(Boolean)
    return [bar(title, act), h('main', null, ...(parts.length ? parts : [empty(nothing)]))]
  }
  const refresh = show(() => ask(`${here}/contents?date=${date}`), draw)
  addEventListener('hashchange', () => refresh())
}
