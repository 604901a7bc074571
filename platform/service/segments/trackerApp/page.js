// The client hands over what the issue is made of, and says "apiready".
{
  const title = h('input', { required: true })
  const description = h('textarea', { rows: 14 })
  const close = () => korvane.cmd('close-app')
  const closing = () => h('button', { type: 'button', class: 'fs-btn', click: close }, t('关闭'))
  /** What was changed comes back when the same messages are converted again. */
  let draft = ''

  const create = event => {
    event.preventDefault()
    localStorage.removeItem(draft)
    document.body.replaceChildren(h('p', { role: 'status' }, t('已创建 XH-1205')), closing())
  }
  const keep = () => localStorage.setItem(draft, JSON.stringify([title.value, description.value]))

  document.title = t('新建问题')
  document.body.append(
    h(
      'form',
      { submit: create, input: keep },
      h('h1', null, t('新建问题')),
      h('label', null, t('标题'), title),
      h('label', null, t('描述'), description),
      h('button', { class: 'fs-btn theme-btn' }, t('创建')),
      ' ',
      closing(),
    ),
  )
  document.addEventListener('keydown', ({ key, isComposing }) => key === 'Escape' && !isComposing && close())
  document.addEventListener('apiready', ({ detail: { param } }) => {
    const given = [param.summary ?? '', param.description ?? '']
    draft = `draft ${given[1]}`
    ;[title.value, description.value] = JSON.parse(localStorage.getItem(draft)) ?? given
  })
}
