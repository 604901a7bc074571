// The client hands over what the issue is made of, and says "apiready".
{
  const title = h('input', { required: true })
  const description = h('textarea', { rows: 14 })
  const close = () => korvane.cmd('close-app')
  // Makes a new button at each call, since one is needed in the form and another in the message
  // that replaces it.
  const closing = () => h('button', { type: 'button', class: 'fs-btn', click: close }, t('关闭'))
  /** What was changed comes back when the same messages are converted again. */
  let draft = ''

  async function send() {
    // Host, token and path come with the client's answer, so the page itself holds no address of
    // the tracker.
    const { host, webHost, accessToken, apiPath, userInfo } = await korvane.cmd('send-message', {
      app: 'jira-app',
      eventType: 'init',
    })
    const issue = {
      access_token: accessToken,
      summary: title.value,
      description: description.value,
      reporter: userInfo.name,
    }
    const request = { method: 'POST', body: JSON.stringify(issue) }
    const { code, data, message } = await (await fetch(`${host}${apiPath}/issue`, request)).json()
    // A refusal arrives as a readable reply with another code; throwing brings it to the same
    // `catch` as a broken connection.
    if (code !== 0) throw new Error(message)
    return { key: data.key, url: `${webHost}/browse/${encodeURIComponent(data.key)}` }
  }
  const fault = h('p', { class: 'fault', role: 'alert' })
  async function create(event) {
    event.preventDefault()
    fault.textContent = ''
    try {
      const { key, url } = await send()
      // Removed only once the issue exists, so a failed attempt leaves both the form and its draft
      // in place.
      localStorage.removeItem(draft)
      const open = () => korvane.cmd('open-url', { url })
      document.body.replaceChildren(
        h('p', { role: 'status' }, `${t('已创建')} ${key}`),
        h('button', { type: 'button', class: 'fs-btn theme-btn', click: open }, t('查看详情')),
        ' ',
        closing(),
      )
    } catch {
      fault.textContent = t('网络异常，请稍后再试')
    }
  }
  // Runs on `input` events that bubble up from both fields, and stores them as a pair in the order
  // in which they are read back.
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
      fault,
    ),
  )
  // While an input method is composing, Escape belongs to it and must not close the app.
  document.addEventListener('keydown', ({ key, isComposing }) => key === 'Escape' && !isComposing && close())
  document.addEventListener('apiready', ({ detail: { param } }) => {
    const given = [param.summary ?? '', param.description ?? '']
    // The key is made of the description as it was given, not as edited, so the same messages lead
    // back to the same draft. With none stored, `getItem` gives null, which parses to null, and
    // `given` is used.
    draft = `draft ${given[1]}`
    ;[title.value, description.value] = JSON.parse(localStorage.getItem(draft)) ?? given
  })
}
