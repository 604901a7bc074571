// A new appointment, in a dialog of the client, which says what is known of it, or in a page of its own.
{
  const cancel = () => (isInClient ? tell({ type: 'closeTXLAdd' }) : close())
  // Draws the form from scratch, both at the start with nothing known and again when a message
  // brings details. The words in txt go before title, and members before people, so either shape
  // of message fills the same fields.
  const draw = ({ members, txt, title, ...known } = {}) => {
    // Here only a true or false from the path, enough to tick the box for a video meeting. A
    // meetingCode among the known values replaces it in the fields, while the heading still
    // follows the path.
    const meetingCode = location.pathname.includes('Meeting')
    const values = { meetingCode, ...known, title: txt ?? title, people: invitedOf(members ?? known.people) }
    const fields = appointmentFields(values)
    const before = [h('h1', null, meetingCode ? t('预约会议') : t('新建日程'))]
    const element = form({
      fields,
      before,
      cancel,
      async submit(given) {
        const { id } = await saveAppointment(given)
        tell({ type: 'createScheduleSuccess', data: { id } })
        // Of the save's answer only the id is used. The finished view needs times, people and the
        // meeting code, so the appointment is read back by that id.
        const found = await ask(`${service}/appointment?id=${encodeURIComponent(id)}`)
        element.replaceWith(h('div', { class: 'form' }, ...drawCreated(found)))
      },
    })
    // The earlier main goes first, or a second draw would leave two forms on the page.
    document.querySelector('main')?.remove()
    document.body.prepend(h('main', { class: 'plain' }, element))
    element.querySelector('input')?.focus()
  }

  /** What has been arranged, to be handed on. A dialog has closed by then. */
  function drawCreated(found) {
    const { id, title, place, meetingCode, people, startTime } = found
    const lines = [
      [t('时间'), period(found)],
      [t('地点'), place],
      [t('会议号'), meetingCode],
    ]
    const address = meetingCode && `${location.origin}/meeting-sdk/meeting/${meetingCode}`
    const copy = async () => {
      // Lines without a value are left out of the copied text, so an appointment with neither
      // place nor meeting gives just its title and time.
      const told = lines.filter(([, value]) => value).map(([name, value]) => `${name}: ${value}`)
      await navigator.clipboard.writeText([title, ...told, address].filter(Boolean).join('\n'))
      say(t('已复制'))
    }
    // The calendar page reads type, id and date from this address when it loads. The date is in
    // seconds, which it tells from milliseconds by size.
    const calendar = `${service}/index.html?type=showScheduleDetail&id=${id}&date=${startTime}`
    return [
      h('h1', null, title, ' ', h('span', { class: 'tag good' }, t('已创建'))),
      facts([...lines, [t('参与人'), people.map(({ name }) => name).join('、')]]),
      h(
        'div',
        { class: 'actions' },
        h('a', { class: 'fs-btn', href: calendar }, t('查看日程')),
        mainButton(t('复制邀请'), copy),
      ),
    ]
  }

  // The handler is set before onLoad is told, so details sent in reply find it waiting. Until then
  // the empty form stands.
  hear({ PCTXLAddSchedule: ({ data }) => draw(data) })
  draw()
  onEscape(cancel)
  tell({ type: 'onLoad' })
}
