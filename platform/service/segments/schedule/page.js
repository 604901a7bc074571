// The calendar: a day, a week or a month, from which appointments open and new ones begin.
{
  const dayAfter = (date, days) => new Date(date.getFullYear(), date.getMonth(), date.getDate() + days)
  const daysFrom = (date, count) => Array.from({ length: count }, (_, at) => dayAfter(date, at))
  const monday = date => dayAfter(date, -((date.getDay() + 6) % 7))
  const monthName = format({ year: 'numeric', month: 'long' })
  const lastOfMonth = (date, months = 0) => new Date(date.getFullYear(), date.getMonth() + months + 1, 0)

  /** Whole weeks, with the ends of the months around. */
  function weeksOfMonth(date) {
    const first = monday(dayAfter(date, 1 - date.getDate()))
    const days = Math.round((lastOfMonth(date) - first) / 86_400_000) + 1
    return daysFrom(first, 7 * Math.ceil(days / 7))
  }
  /** The same day of another month, or its last one. */
  function monthAfter(date, months) {
    const last = lastOfMonth(date, months)
    return dayAfter(last, Math.min(date.getDate(), last.getDate()) - last.getDate())
  }

  /** What each view is called, which days it shows around one, and where its arrows lead. */
  const views = {
    day: {
      name: t('日'),
      title: format({ year: 'numeric', month: 'long', day: 'numeric' }),
      days: date => [date],
      after: dayAfter,
      arrows: [t('前一天'), t('后一天')],
    },
    week: {
      name: t('周'),
      title: date => monthName(dayAfter(monday(date), 3)),
      days: date => daysFrom(monday(date), 7),
      after: (date, weeks) => dayAfter(date, 7 * weeks),
      arrows: [t('上一周'), t('下一周')],
    },
    month: {
      name: t('月'),
      title: monthName,
      days: weeksOfMonth,
      after: monthAfter,
      arrows: [t('上个月'), t('下个月')],
    },
  }

  const storedView = 'calendarView'
  const stored = localStorage.getItem(storedView)
  let view = Object.hasOwn(views, stored) ? stored : 'week'
  let date = dayAfter(new Date(), 0)
  const shownDays = () => views[view].days(date)

  /** Beside a chat, the calendar shows what is the group's. */
  const groupId = address.get('groupId')
  const ofGroup = groupId ? `&groupId=${encodeURIComponent(groupId)}` : ''
  const load = async () => {
    const days = shownDays()
    const path = `${service}/appointments?from=${days[0] / 1000}&to=${dayAfter(days.at(-1), 1) / 1000}${ofGroup}`
    const list = await ask(path)
    return {
      list: list.map(found => (found.elsewhere ? { ...found, title: t('忙碌') } : found)),
      // with a new one the page is drawn anew, though nothing else has changed
      today: new Date().toDateString(),
    }
  }
  let drawn = { list: [] }
  async function go(day, to = view) {
    const wanted = dayAfter(day, 0)
    date = wanted
    view = to
    await refresh()
    // what did not load leaves the visitor where he was
    if (date === wanted && drawn.date && drawn.date !== wanted) ({ date, view } = drawn)
  }
  function choose(to) {
    localStorage.setItem(storedView, to)
    return go(date, to)
  }

  async function create(times) {
    try {
      const people = groupId ? await ask(`${service}/group?groupId=${encodeURIComponent(groupId)}`) : []
      edit({ ...times, people })
    } catch (error) {
      say(error.message)
    }
  }
  /** In the morning of that day, or within the next hour. */
  function createOn(day) {
    const now = new Date()
    const hour = isSameDay(day, now) ? Math.min(23, now.getHours() + 1) : 9
    return create({ startTime: new Date(day).setHours(hour) / 1000, isDayAlone: true })
  }
  /** On the day in view. With today in view it is the time that is proposed everywhere else. */
  const createHere = () => (shownDays().some(day => isSameDay(day, new Date())) ? create() : createOn(date))

  /** There is no room for days side by side. */
  const narrow = 600
  function tools() {
    const { title, after, arrows } = views[view]
    const isNarrow = innerWidth < narrow
    const choice = h(
      'div',
      { class: 'choice' },
      ...Object.entries(views).map(([key, { name }]) =>
        h(
          'button',
          {
            type: 'button',
            id: `view-${key}`,
            'aria-pressed': String(key === view),
            click: () => choose(key),
          },
          name,
        ),
      ),
    )
    // none waits for the one before: who presses twice goes two on
    const steps = [
      iconButton('chevron-left', arrows[0], () => void go(after(date, -1))),
      button(t('今天'), () => go(new Date())),
      iconButton('chevron-right', arrows[1], () => void go(after(date, 1))),
    ]
    const head = bar(
      groupId ? `${t('群日历')} · ${title(date)}` : title(date),
      ...(isNarrow ? [] : [choice, ...steps]),
      isInClient && !groupId && iconButton('search', t('搜索日程'), () => tell({ type: 'openGlobalSearch' })),
      mainButton(isNarrow ? t('新建') : t('新建日程'), createHere),
      groupId && iconButton('x', t('关闭'), () => tell({ type: 'close' })),
    )
    return isNarrow ? [head, h('header', { class: 'bar steps' }, choice, ...steps)] : [head]
  }

  function drawList(days, on) {
    const row = found =>
      h(
        'button',
        { class: 'row', click: () => showDetail(found) },
        h('span', { class: 'note when' }, found.allDay ? t('全天') : time(found.startTime * 1000)),
        h('span', { class: 'wide line' }, found.title),
        h('span', { class: 'note' }, found.place),
      )
    const filled = days.filter(one => on(one).length)
    const sections = filled.map(one => section(day(one), box(...on(one).map(row))))
    return h('main', null, ...(sections.length ? sections : [empty(t('这一周没有日程'))]))
  }

  function draw({ list }) {
    drawn = { list, date, view }
    const days = shownDays()
    const on = one =>
      list.filter(({ startTime, endTime }) => startTime < dayAfter(one, 1) / 1000 && endTime > one / 1000)
    const acts = { open: showDetail, create, createOn, openDay: one => go(one, 'day') }
    if (view === 'month') return [...tools(), drawMonth(days, date.getMonth(), on, acts)]
    const isList = view === 'week' && innerWidth < narrow
    return [...tools(), isList ? drawList(days, on) : drawHours(days, on, acts)]
  }

  const refresh = show(load, draw)

  addEventListener(
    'resize',
    () => (document.querySelector('.steps') === null) !== innerWidth >= narrow && refresh(),
  )

  /** A form keeps what was typed, as on Escape. */
  const closeDialogs = () =>
    document.querySelectorAll('dialog').forEach(dialog => dialog.dispatchEvent(new Event('cancel')))

  function showDetail(found) {
    if (found.elsewhere) return say(t('请切换到{name}查看', { name: found.elsewhere }))
    closeDialogs()
    openDetail(found, { edit, refresh })
  }

  /** What was typed for another new one gives way to the time, the people and the words of this one. */
  const givenFields = ({ startTime, isDayAlone, title }, invited) => [
    ...(startTime ? ['date', 'lastDate'] : []),
    ...(startTime && !isDayAlone ? ['start', 'end'] : []),
    ...(invited.length ? ['members'] : []),
    ...(title ? ['title', 'notes'] : []),
  ]

  /** A weekly one is opened on one of its days. */
  const datesField = ({ startTime }) => ({
    name: 'isOnce',
    label: t('每周重复'),
    kind: 'select',
    options: [
      ['true', t('仅修改{day}的日程', { day: shortDay(startTime * 1000) })],
      ['', t('修改所有日期的日程')],
    ],
    value: 'true',
  })

  function edit({ people = [], creator, ...known }) {
    closeDialogs()
    const invited = people.filter(({ id }) => id !== creator)
    const fields = appointmentFields({ ...known, people: invited })
    openForm({
      title: known.id ? t('编辑日程') : t('新建日程'),
      key: known.id ? `${known.id}-${known.startTime}` : 'new',
      given: known.id ? [] : givenFields(known, invited),
      fields: known.weekly ? [datesField(known), ...fields] : fields,
      submitText: t('保存'),
      async submit(values) {
        const { id } = await saveAppointment({ ...values, groupId, time: known.startTime }, known.id)
        await reveal(id, new Date(`${values.date}T00:00`))
      },
    })
    if (known.weekly) keepWeekly(document.querySelector('dialog form').elements)
  }

  /** One date alone cannot end the others. */
  function keepWeekly({ isOnce, weekly }) {
    const follow = () => {
      weekly.disabled = isOnce.value === 'true'
      weekly.checked ||= weekly.disabled
    }
    isOnce.addEventListener('change', follow)
    follow()
  }

  /** Brings an appointment of that day into sight, and tells how it stands there. */
  async function reveal(id, day) {
    await go(day)
    document.querySelector(`[id^="at-${CSS.escape(id)}-"]`)?.scrollIntoView({ block: 'center' })
    return drawn.list.find(found => found.id === id && isSameDay(found.startTime * 1000, day))
  }

  /** An appointment on its day. The client names a weekly one by one of its times. */
  async function open(id, time) {
    try {
      const found = await ask(`${service}/appointment?id=${encodeURIComponent(id)}`)
      const given = Number(time) > 1e11 ? Number(time) / 1000 : Number(time)
      const wanted = found.weekly && given ? given : found.startTime
      const there = await reveal(found.id, new Date(wanted * 1000))
      showDetail(there && !there.elsewhere ? there : found)
    } catch (error) {
      say(error.message)
    }
  }

  hear({
    showScheduleDetail: ({ id, curDate }) => open(id, curDate),
    EDIT_SCHEDULE: async ({ id }) => edit(await ask(`${service}/appointment?id=${encodeURIComponent(id)}`)),
    BUILD_SCHEDULE: ({ data }) => edit({ people: invitedOf(data?.members) }),
    showFullCreate: ({ txt }) => edit({ title: txt?.slice(0, 100), notes: txt }),
    showTeamDetail: () => go(new Date()),
    refreshCalendar: () => refresh(false),
    refreshSchedule: () => refresh(false),
  })

  const type = address.get('type')
  if (type === 'showScheduleDetail')
    void open(address.get('id'), address.get('curDate') ?? address.get('date'))
  if (type === 'BUILD_SCHEDULE') edit({})
  tell({ type: 'onLoad' })
}
