// Makes a task of messages, in a dialog of the client.
{
  const tasks = '/sorrel-ec-logger/zul-wh/tasks'
  const close = () => tell({ type: 'close' })

  // Without lines `about` is false, and neither quote nor sender is drawn. The first line becomes
  // the suggested title, cut to the 100 characters the field allows.
  function draw({ lines, from }) {
    const about = lines.length > 0 && [
      h('ul', { class: 'quote' }, ...lines.map(line => h('li', { class: 'text' }, line))),
      from && h('p', { class: 'note' }, t('来自：{from}', { from })),
    ]
    const element = form({
      before: [h('h1', null, t('新建任务'))],
      fields: [
        {
          name: 'title',
          label: t('标题'),
          value: (lines[0] ?? '').slice(0, 100),
          required: true,
          maxlength: 100,
          autofocus: true,
        },
        { name: 'due', label: t('截止日期'), kind: 'date' },
      ],
      after: (about || []).filter(Boolean),
      submitText: t('创建'),
      cancel: close,
      async submit(values) {
        // The dialog reports the save only after the service has accepted the task. The form then
        // gives way to a notice, so it cannot be sent again before closing.
        await ask(`${tasks}/add`, { ...values, lines, from })
        tell({ type: 'save' })
        const created = t('已创建，可在“任务清单”中查看。')
        element.replaceWith(h('p', { class: 'empty', role: 'status' }, created))
        setTimeout(close, 1500)
      },
    })
    return h('main', { class: 'plain' }, element)
  }
  onEscape(close)
  // If the source cannot be fetched, the form opens empty, and a task can still be written by
  // hand.
  void ask(`${tasks}/source?key=${encodeURIComponent(address.get('key') ?? '')}`)
    .catch(() => ({ lines: [], from: '' }))
    .then(source => document.body.prepend(draw(source)))
}
