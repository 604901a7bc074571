// An application of the company: something to read, to ask for, or to note.
{
  const here = location.pathname
  const states = { open: [t('审批中'), ''], agree: [t('已同意'), 'good'], reject: [t('已退回'), 'bad'] }
  const approvals = '/sorrel-ec-iform/sso/caslogin/BpmCenter/BpmCenter'

  const article = ([title, text]) => box(h('h1', { class: 'text' }, title), h('p', { class: 'text' }, text))

  function entry({ id, text, state, ts }) {
    const about = h('span', { class: 'wide text' }, text || t('打卡'))
    const when = h('span', { class: 'note' }, moment(ts))
    if (!state) return h('div', { class: 'row' }, about, when)
    const tag = h('span', { class: `tag ${states[state][1]}` }, states[state][0])
    return h('a', { class: 'row', href: `${approvals}?todo=${id}` }, about, tag, when)
  }

  const add = async values => {
    await ask(`${here}/notes`, { values })
    await refresh()
  }
  function write(title, names) {
    if (!names.length) return add({})
    const fields = names.map(name => ({
      name,
      label: t(name),
      kind: 'area',
      required: true,
      maxlength: 2000,
    }))
    return openForm({ title, fields, submitText: t('提交'), submit: add })
  }

  function draw({ code, title: name, names, fields, journal, entries, columns, rows }) {
    const title = nameOf({ name, names })
    document.title = title
    const act =
      (fields &&
        mainButton(t('新建申请'), () => requestForm({ code, name: title, fields }, () => refresh()))) ||
      (journal && mainButton(journal.length ? t('填写') : t('打卡'), () => write(title, journal)))
    const nothing = fields ? t('还没有提交过申请') : t('还没有记录')
    const own = act && box(...(entries.length ? entries.map(entry) : [empty(nothing)]))
    const reading = rows && (columns ? [box(table({ columns, rows }))] : rows.map(article))
    return [
      bar(title, act),
      h('main', null, own, ...(reading ?? []), !own && !reading && empty(t('暂无内容'))),
    ]
  }
  const refresh = show(() => ask(`${here}/contents`), draw)
}
