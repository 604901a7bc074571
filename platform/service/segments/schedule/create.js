// A new appointment, in a dialog of the client, which says what is known of it.
{
  const draw = ({ members, txt, title, ...known } = {}) => {
    const meetingCode = location.pathname.includes('Meeting')
    const values = { meetingCode, ...known, title: txt ?? title, people: invitedOf(members ?? known.people) }
    const fields = appointmentFields(values)
    const before = [h('h1', null, meetingCode ? t('预约会议') : t('新建日程'))]
    const element = form({
      fields,
      before,
      cancel: () => (isInClient ? tell({ type: 'closeTXLAdd' }) : close()),
      async submit(given) {
        const { id } = await saveAppointment(given)
        tell({ type: 'createScheduleSuccess', data: { id } })
        element.replaceWith(empty(t('已创建')))
      },
    })
    document.querySelector('main')?.remove()
    document.body.prepend(h('main', { class: 'plain' }, element))
    element.querySelector('input')?.focus()
  }
  hear({ PCTXLAddSchedule: ({ data }) => draw(data) })
  draw()
  tell({ type: 'onLoad' })
}
