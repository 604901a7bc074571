// The calendar: a week, one appointment with its answers, and new ones.
{
  const hourHeight = 44
  const daySeconds = 86_400
  const monday = (date, weeks = 0) =>
    new Date(date.getFullYear(), date.getMonth(), date.getDate() - ((date.getDay() + 6) % 7) + 7 * weeks)
  const dayAfter = (date, days) => new Date(date.getFullYear(), date.getMonth(), date.getDate() + days)

  let week = monday(new Date())
  const weekday = format({ weekday: 'short' })
  const months = format({ year: 'numeric', month: 'long' })
  const answers = { 0: t('待接受'), 1: t('已接受'), 2: t('已拒绝') }

  /** Beside a chat, the calendar shows what its members have arranged among themselves. */
  const groupId = address.get('groupId')
  const ofGroup = groupId ? `&groupId=${encodeURIComponent(groupId)}` : ''
  const load = async () => {
    const path = `${service}/appointments?from=${week / 1000}&to=${dayAfter(week, 7) / 1000}${ofGroup}`
    return (await ask(path)).map(found => (found.elsewhere ? { ...found, title: t('忙碌') } : found))
  }
  const move = weeks => {
    week = weeks ? dayAfter(week, 7 * weeks) : monday(new Date())
    return refresh()
  }

  /** Those at the same time stand side by side. */
  function inColumns(list) {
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
        const free = ends.findIndex(end => end <= found.startTime)
        const column = free < 0 ? ends.length : free
        ends[column] = found.endTime
        return { found, column }
      })
      return placed.map(one => ({ ...one, columns: ends.length }))
    })
  }

  const looks = ['waiting', '', 'refused']
  const nameOf = ({ title, startTime, endTime }) => `${title} ${period({ startTime, endTime })}`
  const entry = (found, style, ...lines) =>
    h(
      'button',
      {
        type: 'button',
        id: `at-${found.id}-${found.startTime}`,
        class: `entry ${looks[found.answer]} ${found.elsewhere ? 'elsewhere' : ''}`,
        style,
        title: nameOf(found),
        click: event => (event.stopPropagation(), showDetail(found)),
      },
      h('p', null, ...lines),
    )

  function column(date, list) {
    const start = date / 1000
    const entries = inColumns(list.filter(({ allDay }) => !allDay)).map(({ found, column: at, columns }) => {
      const top = (Math.max(0, found.startTime - start) / 3600) * hourHeight
      const bottom = (Math.min(daySeconds, found.endTime - start) / 3600) * hourHeight
      const place = `top:${top}px;height:${Math.max(18, bottom - top - 2)}px;left:${(at / columns) * 100}%;width:calc(${100 / columns}% - 2px)`
      return entry(
        found,
        place,
        h('b', null, found.title),
        h('span', null, ` ${time(found.startTime * 1000)} ${found.place}`),
      )
    })
    const now = (Date.now() / 1000 - start) / 3600
    const line = now >= 0 && now < 24 && h('i', { class: 'now', style: `top:${now * hourHeight}px` })
    const create = ({ offsetY }) => {
      const startTime = start + Math.floor((offsetY / hourHeight) * 2) * 1800
      edit({ startTime, endTime: startTime + 3600 })
    }
    return h('div', { class: 'day', click: create }, ...entries, line)
  }

  const create = async () => {
    const people = groupId ? await ask(`${service}/group?groupId=${encodeURIComponent(groupId)}`) : []
    edit({ people })
  }
  const tools = () =>
    bar(
      months(dayAfter(week, 3)),
      iconButton('chevron-left', t('上一周'), () => move(-1)),
      button(t('今天'), () => move(0)),
      iconButton('chevron-right', t('下一周'), () => move(1)),
      isInClient && !groupId && iconButton('search', t('搜索日程'), () => tell({ type: 'openGlobalSearch' })),
      mainButton(innerWidth < narrow ? t('新建') : t('新建日程'), create),
      groupId && iconButton('x', t('关闭'), () => tell({ type: 'close' })),
    )

  /** There is no room for hours side by side. */
  const narrow = 600
  function drawDays(days, on) {
    const row = found =>
      h(
        'button',
        { class: 'row', click: () => showDetail(found) },
        h('span', { class: 'note when' }, found.allDay ? t('全天') : time(found.startTime * 1000)),
        h('span', { class: 'wide line' }, found.title),
        h('span', { class: 'note' }, found.place),
      )
    const filled = days.filter(date => on(date).length)
    const sections = filled.map(date => section(day(date), box(...on(date).map(row))))
    return h('main', null, ...(sections.length ? sections : [empty(t('这一周没有日程'))]))
  }

  function draw(list) {
    const days = Array.from({ length: 7 }, (_, at) => dayAfter(week, at))
    const on = date =>
      list.filter(({ startTime, endTime }) => startTime < dayAfter(date, 1) / 1000 && endTime > date / 1000)
    const heads = days.map(date => {
      const whole = on(date).filter(({ allDay }) => allDay)
      const isToday = isSameDay(date, new Date())
      return h(
        'div',
        { class: `head ${isToday ? 'today' : ''}` },
        h('p', null, `${weekday(date)} `, h('b', null, date.getDate())),
        ...whole.map(found => entry(found, '', h('b', null, found.title))),
      )
    })
    if (innerWidth < narrow) return [tools(), drawDays(days, on)]
    const hours = Array.from({ length: 23 }, (_, hour) =>
      h('span', { style: `top:${(hour + 1) * hourHeight}px` }, `${hour + 1}:00`),
    )
    return [
      tools(),
      h(
        'main',
        { class: 'week' },
        h('div', { class: 'heads' }, h('span'), ...heads),
        h(
          'div',
          { class: 'days', style: `height:${24 * hourHeight}px` },
          h('div', { class: 'hours' }, ...hours),
          ...days.map(date => column(date, on(date))),
        ),
      ),
    ]
  }

  const refresh = show(load, list => {
    const isFirst = !document.querySelector('.week')
    if (isFirst) queueMicrotask(() => document.querySelector('.week')?.scrollTo(0, 8 * hourHeight - 8))
    return draw(list)
  })

  addEventListener(
    'resize',
    () => (document.querySelector('.week') === null) !== innerWidth < narrow && refresh(),
  )

  /** A form keeps what was typed, as on Escape. */
  const closeDialogs = () =>
    document.querySelectorAll('dialog').forEach(dialog => dialog.dispatchEvent(new Event('cancel')))

  function showDetail(found) {
    if (found.elsewhere) return say(t('请切换到{name}查看', { name: found.elsewhere }))
    const { id, people, meetingCode, place, notes, isOwn, answer, weekly } = found
    closeDialogs()
    const reply =
      (path, body = {}) =>
      async () => {
        await ask(`/sorrel-ec-schedule/api/v2/schedule/invite/${path}`, { scheduleIds: [id], ...body })
        dialog.remove()
        await refresh()
      }
    const refuse = () =>
      openForm({
        title: t('确认要拒绝该日程吗？'),
        fields: [{ name: 'rejectReason', label: t('拒绝原因'), kind: 'area', maxlength: 200 }],
        submitText: t('拒绝'),
        submit: values => reply('reject', values)(),
      })
    const cancel = () =>
      confirmed(
        t('取消日程'),
        t('确认要取消“{title}”吗？参与人的日程中也会移除。', found),
        t('取消日程'),
        async () => {
          await ask(`${service}/cancel`, { id })
          dialog.remove()
          await refresh()
        },
      )
    const guests = h(
      'div',
      { class: 'guests' },
      ...people.map(one =>
        h(
          'div',
          { class: 'guest' },
          member(one),
          h('span', null, one.name),
          h('span', { class: 'note' }, one.id === found.creator ? t('发起人') : answers[one.answer]),
        ),
      ),
    )
    const dialog = h(
      'dialog',
      {
        'aria-label': found.title,
        cancel: () => dialog.remove(),
        click: event => event.target === dialog && dialog.remove(),
      },
      h(
        'header',
        { class: 'bar' },
        h('h1', null, found.title),
        iconButton('x', t('关闭'), () => dialog.remove()),
      ),
      facts([
        [t('时间'), period(found) + (weekly ? ` · ${t('每周重复')}` : '')],
        [t('地点'), place],
        [t('会议号'), meetingCode],
        [t('备注'), notes],
        [t('参与人'), guests],
      ]),
      h(
        'footer',
        { class: 'actions foot' },
        isOwn && button(t('取消日程'), cancel, { class: 'fs-btn danger' }),
        isOwn && button(t('编辑'), () => (dialog.remove(), edit(found))),
        !isOwn && answer !== 2 && button(t('拒绝'), refuse),
        !isOwn && answer !== 1 && mainButton(t('接受'), reply('accept')),
        meetingCode &&
          mainButton(t('加入会议'), () => tell({ type: 'joinMeeting', data: { code: meetingCode } })),
      ),
    )
    document.body.append(dialog)
    dialog.showModal()
  }

  /** What was typed for another new one gives way to the time, the people and the words of this one. */
  const givenFields = ({ startTime, title }, invited) => [
    ...(startTime ? ['date', 'start', 'end', 'lastDate'] : []),
    ...(invited.length ? ['members'] : []),
    ...(title ? ['title', 'notes'] : []),
  ]

  function edit({ people = [], creator, ...known }) {
    closeDialogs()
    const invited = people.filter(({ id }) => id !== creator)
    openForm({
      title: known.id ? t('编辑日程') : t('新建日程'),
      key: known.id ?? 'new',
      given: known.id ? [] : givenFields(known, invited),
      fields: appointmentFields({ ...known, people: invited }),
      submitText: t('保存'),
      async submit(values) {
        const { id } = await saveAppointment(values, known.id)
        await reveal(id, new Date(`${values.date}T00:00`))
      },
    })
  }

  /** Brings an appointment of that day into sight. */
  async function reveal(id, date) {
    week = monday(date)
    await refresh()
    const there = document.querySelector(`[id^="at-${CSS.escape(id)}-"]`)
    there?.scrollIntoView({ block: 'center' })
    return there
  }

  /** An appointment on its day. The client names a weekly one by one of its times. */
  async function open(id, date) {
    try {
      const found = await ask(`${service}/appointment?id=${encodeURIComponent(id)}`)
      const given = Number(date) > 1e11 ? Number(date) / 1000 : Number(date)
      const wanted = found.weekly && given ? given : found.startTime
      const there = await reveal(found.id, new Date(wanted * 1000))
      if (there && !there.matches('.elsewhere')) there.click()
      else showDetail(found)
    } catch (error) {
      say(error.message)
    }
  }

  hear({
    showScheduleDetail: ({ id, curDate }) => open(id, curDate),
    EDIT_SCHEDULE: async ({ id }) => edit(await ask(`${service}/appointment?id=${encodeURIComponent(id)}`)),
    BUILD_SCHEDULE: ({ data }) => edit({ people: invitedOf(data?.members) }),
    showFullCreate: ({ txt }) => edit({ title: txt?.slice(0, 100), notes: txt }),
    showTeamDetail: () => move(0),
    refreshCalendar: () => refresh(false),
    refreshSchedule: () => refresh(false),
  })

  const type = address.get('type')
  if (type === 'showScheduleDetail')
    void open(address.get('id'), address.get('curDate') ?? address.get('date'))
  if (type === 'BUILD_SCHEDULE') edit({})
  tell({ type: 'onLoad' })
}
