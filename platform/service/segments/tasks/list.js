// The member's tasks: those to do, by their dates, and those done.
{
  const tasks = '/sorrel-ec-logger/zul-wh/tasks'
  let tab = 'open'
  /** The one for which the page was opened. */
  const wanted = address.get('messageTaskId')

  // Gives back a handler instead of sending at once, so callers pass it on or run it with a second
  // `()`. The list is fetched again only after the change has succeeded; a failure skips the
  // refresh and goes on to the caller.
  const change = (path, body) => async () => {
    await ask(`${tasks}/${path}`, body)
    await refresh()
  }
  // The button for a new task passes nothing; `id` is then undefined, and that alone picks the
  // heading, the key `new` and the path `add`.
  const edit = ({ id, title, due } = {}) =>
    openForm({
      title: id ? t('编辑任务') : t('新建任务'),
      key: id ?? 'new',
      fields: [
        { name: 'title', label: t('标题'), value: title, required: true, maxlength: 100, autofocus: true },
        { name: 'due', label: t('截止日期'), kind: 'date', value: due },
      ],
      submitText: t('保存'),
      submit: values => change(id ? 'change' : 'add', { id, ...values })(),
    })
  const remove = task =>
    confirmed(t('删除任务'), t('确认要删除“{title}”吗？', task), t('删除'), change('remove', { id: task.id }))

  function row(task) {
    const { id, title, lines, from, due, isDone } = task
    // A task due today turns late after 23:59 local time. The time must stay in the string, as a
    // bare date would be read as midnight UTC.
    const isLate = !isDone && due && new Date(`${due}T23:59`) < Date.now()
    const tick = h('input', {
      type: 'checkbox',
      id: `task-${id}`,
      checked: isDone,
      'aria-label': title,
      // Nothing waits for the promise of an event handler, so a failure has to be caught and shown
      // here.
      change: event =>
        change('change', { id, isDone: event.target.checked })().catch(({ message }) => say(message)),
    })
    const about = lines.length > 0 && [from, lines.join(' ')].filter(Boolean).join('：')
    return h(
      'div',
      { class: `row opens ${String(id) === wanted ? 'chosen' : ''}` },
      tick,
      h(
        'button',
        { type: 'button', class: 'wide', click: () => edit(task) },
        h('span', { class: `line ${isDone ? 'over' : ''}` }, title),
        about && h('span', { class: 'note line', title: about }, about),
      ),
      due &&
        h(
          'span',
          { class: `note ${isLate ? 'danger' : ''}` },
          t('{date}截止', { date: shortDay(new Date(`${due}T00:00`)) }),
        ),
      iconButton('pencil', t('编辑'), () => edit(task)),
      iconButton('trash', t('删除'), () => remove(task)),
    )
  }

  // Dates compare as text, and `9` sorts behind years that begin with 1 or 2, so undated tasks
  // come last. On equal dates the higher `ts` goes first.
  const byDate = (one, other) => (one.due || '9').localeCompare(other.due || '9') || other.ts - one.ts
  function draw(list) {
    const open = list.filter(({ isDone }) => !isDone).sort(byDate)
    const done = list.filter(({ isDone }) => isDone).reverse()
    const rows = (tab === 'open' ? open : done).map(row)
    const nothing =
      tab === 'open'
        ? t('没有未完成的任务。在聊天中右键点击消息，可以将它转为任务。')
        : t('还没有已完成的任务')
    const choose = key => {
      tab = key
      return refresh()
    }
    return [
      bar(
        tabs({ open: `${t('未完成')} ${open.length || ''}`, done: t('已完成') }, tab, choose),
        mainButton(t('新建任务'), () => edit()),
      ),
      h('main', null, box(...(rows.length ? rows : [empty(nothing)]))),
    ]
  }
  const refresh = show(() => ask(`${tasks}/list`), draw)
}
