// The form of an appointment, for the calendar and for the dialog that others open.
{
  // Shared with the other scripts of the page through globalThis below, so this script has to run
  // before those that use it.
  const service = '/sorrel-ec-schedule/zul-wh/schedule'
  // A date and clock without a zone are read as local time, so what was typed means the visitor's
  // own clock.
  const seconds = (date, clock) => new Date(`${date}T${clock}`).getTime() / 1000

  /** Clients name people by their ids of the unified identity. */
  const idOf = ({ memberId, id, vltUserId }) =>
    Number(memberId || id || String(vltUserId ?? '').replace(/^u/, ''))
  // Brings people from messages and from the server to the same id and name. A vltUserId of u12
  // becomes 12. Those whose id comes out as 0 or not a number are dropped.
  const invitedOf = people =>
    (people ?? [])
      .map(one => ({ id: idOf(one), name: one.userName ?? one.name ?? '' }))
      .filter(({ id }) => id)

  /** By the minutes before. */
  const reminders = [
    [-1, t('不提醒')],
    [0, t('开始时')],
    ...[5, 15, 30, 60].map(minutes => [minutes, t('{minutes} 分钟前', { minutes })]),
    [1440, t('1 天前')],
  ]

  // Serves new and existing appointments alike. The field names are a contract: timesOf reads
  // allDay, date, lastDate, start and end, and saveAppointment reads members. The default reminder
  // of 15 minutes applies only when none is given, so 0 and -1 are kept.
  function appointmentFields(known) {
    const { title, place, notes, allDay, weekly, meetingCode, people = [], reminder = 15 } = known
    const startTime = Number(known.startTime) || nextHour()
    // Times are in seconds. Without an end the appointment lasts an hour: a start at 14:00
    // proposes 15:00.
    const [start, end] = [startTime, Number(known.endTime) || startTime + 3600].map(
      time => new Date(time * 1000),
    )
    return [
      { name: 'title', label: t('标题'), value: title, required: true, maxlength: 100, autofocus: true },
      [
        { name: 'date', label: t('日期'), kind: 'date', value: dayText(start), required: true },
        { name: 'start', label: t('开始时间'), kind: 'time', value: timeText(start) },
        { name: 'end', label: t('结束时间'), kind: 'time', value: timeText(end) },
        { name: 'lastDate', label: t('结束日期'), kind: 'date', value: dayText(end) },
      ],
      [
        { name: 'allDay', label: t('全天'), kind: 'check', value: allDay },
        { name: 'weekly', label: t('每周重复'), kind: 'check', value: weekly },
        { name: 'hasMeeting', label: t('视频会议'), kind: 'check', value: meetingCode },
      ],
      { name: 'members', label: t('参与人'), kind: 'people', value: people },
      [
        { name: 'place', label: t('地点'), value: place, maxlength: 100 },
        { name: 'reminder', label: t('提醒时间'), kind: 'select', options: reminders, value: reminder },
      ],
      { name: 'notes', label: t('备注'), kind: 'area', value: notes, maxlength: 2000 },
    ]
  }

  /** An end that is no later than the start lies on the next day. */
  function timesOf({ allDay, date, lastDate, start, end }) {
    // A whole day runs from 00:00 to 23:59 of the last date, or of the same date if that is empty.
    // Only this case uses lastDate.
    if (allDay) return { startTime: seconds(date, '00:00'), endTime: seconds(lastDate || date, '23:59') }
    // Both clocks are first put on the same date. From 23:00 to 01:00 the end comes out earlier
    // and gets a day added, making two hours; equal clocks make 24 hours.
    const [startTime, endTime] = [seconds(date, start), seconds(date, end)]
    return { startTime, endTime: endTime > startTime ? endTime : endTime + 86_400 }
  }

  // The people field hands over its list as JSON text, of which only the ids are sent. The
  // computed times come after the form's values and so win over any of the same name. For a new
  // appointment id is undefined.
  const saveAppointment = ({ members, ...values }, id) =>
    ask(`${service}/save`, {
      ...values,
      ...timesOf(values),
      id,
      members: JSON.parse(members).map(one => one.id),
    })

  Object.assign(globalThis, { service, invitedOf, appointmentFields, saveAppointment })
}
