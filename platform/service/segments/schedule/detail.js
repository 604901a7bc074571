// One appointment before the calendar, with its answers.
{
  // Keyed by the number an appointment carries as its answer. The same numbers decide below which
  // buttons appear.
  const answers = { 0: t('待接受'), 1: t('已接受'), 2: t('已拒绝') }

  function openDetail(found, { edit, refresh }) {
    const { id, people, meetingCode, place, notes, isOwn, answer, weekly } = found
    // One who was never asked has no answer at all, which differs from 0, still waiting. With 0
    // both reply buttons show, with 1 only the refusal, with 2 only the acceptance.
    const isInvited = !isOwn && answer !== undefined
    // Returns a handler and sends nothing yet, so it can be given straight to a button. The dialog
    // goes only after the server has taken the reply, then the calendar is loaded again to show
    // it.
    const reply =
      (path, body = {}) =>
      async () => {
        await ask(`/sorrel-ec-schedule/api/v2/schedule/invite/${path}`, { scheduleIds: [id], ...body })
        dialog.remove()
        await refresh()
      }
    // Asks for a reason first. The form's values become the body beside the id, and the second
    // pair of parentheses runs the handler that reply has made.
    const refuse = () =>
      openForm({
        title: t('确认要拒绝该日程吗？'),
        fields: [{ name: 'rejectReason', label: t('拒绝原因'), kind: 'area', maxlength: 200 }],
        submitText: t('拒绝'),
        submit: values => reply('reject', values)(),
      })
    // Only for a weekly appointment. Its value is the start of the day that was opened, to cancel
    // that one alone, or the empty text to cancel the whole series.
    const times = {
      name: 'time',
      label: t('每周重复'),
      kind: 'select',
      options: [
        [found.startTime, t('仅取消{day}的日程', { day: shortDay(found.startTime * 1000) })],
        ['', t('取消所有日期的日程')],
      ],
      value: found.startTime,
    }
    // Without the weekly choice there is no time field, so time is undefined in submit and the id
    // alone says what to cancel.
    const cancel = () =>
      openForm({
        title: t('取消日程'),
        given: ['time'],
        before: [h('p', null, t('确认要取消“{title}”吗？参与人的日程中也会移除。', found))],
        fields: weekly ? [times] : [],
        submitText: t('取消日程'),
        cancelText: t('返回'),
        async submit({ time }) {
          await ask(`${service}/cancel`, { id, time })
          dialog.remove()
          await refresh()
        },
      })
    // The creator is marked as such in place of an answer, and the others get the word for their
    // number.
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
        // Runs on Escape, and also when the calendar dispatches a cancel event to close open
        // dialogs. The element is removed and not merely closed, so none pile up in the page.
        cancel: () => dialog.remove(),
        // the second half of a double press on the calendar falls beside it, too
        click: ({ target, detail }) => target === dialog && detail < 2 && dialog.remove(),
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
        isInvited && answer !== 2 && button(t('拒绝'), refuse),
        isInvited && answer !== 1 && mainButton(t('接受'), reply('accept')),
        meetingCode &&
          mainButton(t('加入会议'), () => tell({ type: 'joinMeeting', data: { code: meetingCode } })),
      ),
    )
    // It must be in the document first, as showModal throws on a dialog that is not connected.
    document.body.append(dialog)
    dialog.showModal()
  }

  Object.assign(globalThis, { openDetail })
}
