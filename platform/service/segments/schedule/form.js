// The form of an appointment, for the calendar and for the dialog that others open.
{
  const service = '/sorrel-ec-schedule/zul-wh/schedule'
  const two = number => String(number).padStart(2, '0')
  /** As the fields for date and time want it. */
  const dayText = date => `${date.getFullYear()}-${two(date.getMonth() + 1)}-${two(date.getDate())}`
  const timeText = date => `${two(date.getHours())}:${two(date.getMinutes())}`
  const seconds = (date, clock) => new Date(`${date}T${clock}`).getTime() / 1000

  /** Of the working day: who plans at night means the next morning. */
  function nextHour() {
    const date = new Date()
    const hour = date.getHours() + 1
    return date.setHours(hour > 17 ? 24 + 9 : Math.max(9, hour), 0, 0, 0) / 1000
  }

  /** Clients name people by their ids of the unified identity. */
  const idOf = ({ memberId, id, vltUserId }) =>
    Number(memberId || id || String(vltUserId ?? '').replace(/^u/, ''))
  const invitedOf = people =>
    (people ?? [])
      .map(one => ({ id: idOf(one), name: one.userName ?? one.name ?? '' }))
      .filter(({ id }) => id)

  const clocks = Array.from({ length: 96 }, (_, at) => `${two(Math.floor(at / 4))}:${two((at % 4) * 15)}`)
  const clock = (name, label, value) => ({
    name,
    label,
    kind: 'select',
    value,
    options: [...new Set([...clocks, value])].sort().map(text => [text, text]),
  })

  function appointmentFields(known) {
    const { title, place, notes, allDay, weekly, meetingCode, people = [] } = known
    const startTime = Number(known.startTime) || nextHour()
    const [start, end] = [startTime, Number(known.endTime) || startTime + 3600].map(
      time => new Date(time * 1000),
    )
    return [
      { name: 'title', label: t('标题'), value: title, required: true, maxlength: 100, autofocus: true },
      [
        { name: 'date', label: t('日期'), kind: 'date', value: dayText(start), required: true },
        clock('start', t('开始时间'), timeText(start)),
        clock('end', t('结束时间'), timeText(end)),
        { name: 'lastDate', label: t('结束日期'), kind: 'date', value: dayText(end) },
      ],
      [
        { name: 'allDay', label: t('全天'), kind: 'check', value: allDay },
        { name: 'weekly', label: t('每周重复'), kind: 'check', value: weekly },
        { name: 'hasMeeting', label: t('视频会议'), kind: 'check', value: meetingCode },
      ],
      { name: 'members', label: t('参与人'), kind: 'people', value: people },
      { name: 'place', label: t('地点'), value: place, maxlength: 100 },
      { name: 'notes', label: t('备注'), kind: 'area', value: notes, maxlength: 2000 },
    ]
  }

  /** What begins later ends later, too. */
  const places = new WeakMap()
  document.addEventListener('focusin', ({ target }) => places.set(target, target.selectedIndex))
  document.addEventListener('change', ({ target }) => {
    if (target.name !== 'start') return
    const { end } = target.form.elements
    end.selectedIndex =
      (end.selectedIndex + target.selectedIndex - places.get(target) + clocks.length) % clocks.length
    places.set(target, target.selectedIndex)
  })

  /** An end that is no later than the start lies on the next day. */
  function timesOf({ allDay, date, lastDate, start, end }) {
    if (allDay) return { startTime: seconds(date, '00:00'), endTime: seconds(lastDate || date, '23:59') }
    const [startTime, endTime] = [seconds(date, start), seconds(date, end)]
    return { startTime, endTime: endTime > startTime ? endTime : endTime + 86_400 }
  }

  const saveAppointment = ({ members, ...values }, id) =>
    ask(`${service}/save`, {
      ...values,
      ...timesOf(values),
      id,
      members: JSON.parse(members).map(one => one.id),
    })

  Object.assign(globalThis, { service, invitedOf, appointmentFields, saveAppointment })
}
