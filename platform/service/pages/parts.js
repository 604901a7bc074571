// What all pages of the company share: texts, requests, messages to the client, and the usual parts.
{
  const texts = JSON.parse(document.querySelector('#texts').textContent)
  const language = document.documentElement.lang
  const address = new URLSearchParams(location.search)

  /** The text in the visitor's language; "{name}" gives way to its value. */
  const t = (source, values = {}) =>
    (texts[source] ?? source).replace(/\{(\w+)\}/g, (place, name) => values[name] ?? place)

  /** What a request is answered without a session. */
  const expired = 100010003

  /** For pages that have no cookie, such as a tab of the browser. */
  const ownToken = address.get('token') || address.get('vlt_access_token')

  /** The form that is being sent: once more with the same words it is no second one, if the answer was lost. */
  let sentForm

  async function ask(path, body) {
    const headers = {
      'Accept-Language': language,
      ...(ownToken && { vlt_access_token: ownToken }),
      ...(sentForm && body && { 'X-Form': sentForm }),
    }
    const isForm = body instanceof FormData
    const post = { method: 'POST', body: isForm ? body : JSON.stringify(body) }
    if (body && !isForm) headers['Content-Type'] = 'application/json'
    let reply
    try {
      // after a step back the browser would show what it had before
      reply = await (await fetch(path, { headers, cache: 'no-store', ...(body && post) })).json()
    } catch {
      throw new Error(t('网络异常，请稍后再试'))
    }
    // in his own browser the visitor can say who he is
    if (reply.code === expired && !isInClient && !ownToken) {
      const to = location.pathname + location.search + location.hash
      location.replace(`/sign-in/?${new URLSearchParams({ to, locale: language })}`)
      return new Promise(() => {})
    }
    if (reply.code !== 0)
      throw Object.assign(new Error(reply.message || t('网络异常，请稍后再试')), { code: reply.code })
    return reply.data
  }

  /** Shown by the client itself, and not in a browser. */
  const isInClient = Boolean(globalThis.korvane?.sendToWindow)
  /** Says something to the client around the page. */
  const tell = message => (isInClient ? korvane.sendToWindow(message) : postMessage(message, location.origin))

  /** Hears what the client hands the page: type → what is to be done. */
  const hear = answers =>
    addEventListener('message', ({ data }) => {
      if (data?.messageSource === 'korvanePreload' && Object.hasOwn(answers, data.type))
        answers[data.type](data)
    })

  /** Escape is for the dialog in which the page stands, unless something is open on the page, or was written there. */
  function onEscape(act) {
    let isWritten = false
    addEventListener('input', () => (isWritten = true))
    addEventListener('keydown', ({ key, isComposing }) => {
      const isOwn = isComposing || isWritten || document.querySelector('dialog[open], :popover-open')
      if (key === 'Escape' && !isOwn) act()
    })
  }

  function say(text) {
    document.querySelector('.said')?.remove()
    const note = h('p', { class: 'said', role: 'status' }, text)
    // what lies above an open dialog has to lie in it
    ;(document.querySelector('dialog[open]') ?? document.body).append(note)
    setTimeout(() => note.remove(), 3000)
  }

  /** A button that does one thing at a time, and says what went wrong. */
  function button(text, act, attributes = {}) {
    const element = h(
      'button',
      {
        type: 'button',
        class: 'fs-btn',
        ...attributes,
        async click(event) {
          event.stopPropagation()
          if (element.getAttribute('aria-busy')) return
          element.setAttribute('aria-busy', 'true')
          try {
            await act(event)
          } catch (error) {
            say(error.message)
          }
          element.removeAttribute('aria-busy')
        },
      },
      ...[text].flat(),
    )
    return element
  }
  const mainButton = (text, act) => button(text, act, { class: 'fs-btn theme-btn' })
  const link = (text, act, more = '') => button(text, act, { class: `link ${more}` })

  const icon = name => h('i', { class: 'icon', style: `--icon:url(/static/icons/${name}.svg)` })
  const iconButton = (name, title, act) =>
    button([icon(name)], act, { class: 'fs-icon-btn', title, 'aria-label': title })

  function face({ name, photo }) {
    if (!photo) return h('span', { class: 'face', style: coloursOf(name) }, initials(name, 2))
    const picture = h('img', { src: photo, alt: '', error: () => shown.replaceWith(face({ name })) })
    const shown = h('span', { class: 'face' }, picture)
    return shown
  }

  /** Somebody's picture, which leads to his name card. */
  const member = person =>
    button(
      [face(person)],
      () => tell({ type: 'showUserInfo', memberId: person.id, vltUserId: `u${person.id}` }),
      {
        class: 'face',
        'aria-label': person.name,
      },
    )

  const empty = text => h('p', { class: 'empty' }, text)
  const box = (...children) => h('div', { class: 'box' }, ...children)
  /** A row that has an address in `links`, by its place, leads there. */
  const table = ({ columns, rows, links = [] }) =>
    h(
      'table',
      null,
      h('tr', null, ...columns.map(name => h('th', null, name))),
      ...rows.map(([first, ...cells], at) =>
        h(
          'tr',
          null,
          h('td', null, links[at] ? h('a', { href: links[at] }, first) : first),
          ...cells.map(cell => h('td', null, cell)),
        ),
      ),
    )
  const section = (title, ...children) => h('section', null, h('h2', null, ...[title].flat()), ...children)
  const facts = pairs =>
    h(
      'dl',
      { class: 'facts' },
      ...pairs
        .filter(([, value]) => value)
        .flatMap(([name, value]) => [h('dt', null, name), h('dd', null, value)]),
    )

  /** Opened from another page of the company, to which one wants back. One that was loaded anew names itself. */
  const [cameFrom] = document.referrer.split(/[?#]/)
  const isWithin =
    history.length > 1 &&
    cameFrom.startsWith(`${location.origin}/`) &&
    cameFrom !== location.origin + location.pathname
  /** The line above a page. */
  function bar(title, ...tools) {
    const back = isWithin && iconButton('arrow-left', t('返回'), () => history.back())
    const head = typeof title === 'string' ? h('h1', null, title) : title
    return h('header', { class: 'bar' }, back, head, ...tools)
  }

  /** What is open within a page stands at the end of its address. */
  const opened = () => decodeURIComponent(location.hash.slice(1))
  /** However much is opened in a row, it is one step, and closing takes it back: the next one leaves the page. */
  let hasOwnStep = false
  addEventListener('hashchange', ({ oldURL, newURL }) => {
    hasOwnStep = Boolean(new URL(newURL).hash) && (hasOwnStep || !new URL(oldURL).hash)
  })
  function open(id) {
    if (id && opened()) location.replace(`#${encodeURIComponent(id)}`)
    else if (id) location.hash = encodeURIComponent(id)
    else if (hasOwnStep) history.back()
    else history.replaceState(null, '', location.pathname)
  }
  /** The line above what is open, with the way back to the page. */
  const openedBar = (title, back, ...tools) =>
    h('header', { class: 'bar' }, iconButton('arrow-left', t('返回'), back), h('h1', null, title), ...tools)

  /** Tabs by their keys; the chosen one is pressed. */
  const tabs = (names, chosen, choose) =>
    h(
      'nav',
      { class: 'tabs wide' },
      ...Object.entries(names).map(([key, name]) =>
        h(
          'button',
          { type: 'button', 'aria-pressed': String(key === chosen), click: () => choose(key) },
          name,
        ),
      ),
    )

  /**
   * Draws the page from what `load` brings, now and by the function that comes back. When the visitor returns to the
   * page, it is drawn anew if something has changed: nothing moves under his pointer without a reason.
   */
  function show(load, draw) {
    let newest = 0
    let running
    let known
    /** Somebody waits for the page to be drawn, also if the same comes back. */
    let isOwed = false
    function refresh(isAsked = true) {
      isOwed ||= isAsked
      running = redraw(++newest, isAsked)
      return running
    }
    async function redraw(own, isAsked) {
      try {
        const data = await load()
        const state = JSON.stringify(data)
        // whoever waits for this one gets what the newest brings
        if (own !== newest) return running
        if (!isOwed && state === known) return
        isOwed = false
        known = state
        place([draw(data)].flat().filter(Boolean))
      } catch (error) {
        // what is there stays until something newer comes
        if (own !== newest) return running
        if (known) return void (isAsked && say(error.message))
        place([
          h('main', null, h('p', { class: 'empty' }, `${error.message} `, link(t('重新加载'), refresh))),
        ])
      }
    }
    function comeBack() {
      const isWriting =
        document.activeElement?.matches('input, textarea') ||
        [...document.querySelectorAll('main textarea')].some(({ value }) => value)
      if (document.visibilityState === 'visible' && !isWriting) void refresh(false)
    }
    document.addEventListener('visibilitychange', comeBack)
    addEventListener('focus', comeBack)
    setInterval(comeBack, 60_000)
    // what is there at once needs no word about it
    setTimeout(
      () => known || document.querySelector('main') || place([h('main', null, empty(t('加载中...')))]),
      400,
    )
    void refresh()
    return refresh
  }

  function place(parts) {
    const top = document.querySelector('main')?.scrollTop
    const focused = document.activeElement?.id
    for (const old of document.querySelectorAll('body > :is(header, main)')) old.remove()
    document.body.prepend(...parts)
    if (top) document.querySelector('main').scrollTop = top
    if (focused) document.getElementById(focused)?.focus()
  }

  /** What was typed into forms that were closed by Escape. */
  const drafts = new Map()

  let picked = () => {}
  hear({ completePersonnelSelection: ({ members }) => picked(members) })

  /** In a browser there is no picker of the client's. */
  async function chooseColleagues() {
    const colleagues = await ask('/sorrel-ec-base/zul-wh/zeq-bridge/colleagues')
    openForm({
      title: t('选择成员'),
      fields: colleagues.map(({ id, name, title }) => ({
        name: String(id),
        label: `${name} · ${title}`,
        kind: 'check',
      })),
      submit(values) {
        const chosen = colleagues.filter(({ id }) => values[id])
        picked(chosen.map(({ id, name }) => ({ memberId: id, memberName: name })))
      },
    })
  }

  /** Some people, whom the client's own dialog offers. */
  function people({ name, label, value }) {
    const input = h('input', { type: 'hidden', name })
    const chosen = h('div', { class: 'actions' })
    function set(list) {
      input.value = JSON.stringify(list)
      const chips = list.map(one =>
        h(
          'span',
          { class: 'tag' },
          one.name,
          button('×', () => set(list.filter(other => other !== one)), {
            class: '',
            'aria-label': t('移除{name}', one),
          }),
        ),
      )
      chosen.replaceChildren(...chips, link(t('添加'), add))
      function add() {
        picked = members => {
          const added = members.map(one => ({ id: Number(one.memberId), name: one.memberName }))
          set([...new Map([...list, ...added].map(one => [one.id, one])).values()])
        }
        const data = { tabsList: ['org'], isOnlyCurrentSpace: true }
        return isInClient ? tell({ type: 'openSelectionComponent', data }) : chooseColleagues()
      }
    }
    set(typeof value === 'string' ? JSON.parse(value) : value)
    return h(
      'div',
      { class: 'field', role: 'group', 'aria-label': label },
      h('span', null, label),
      chosen,
      input,
    )
  }

  /** A page may have kinds of fields of its own. */
  function control(field) {
    if (typeof field.kind === 'function') return field.kind(field)
    if (field.kind === 'time') return plainControl(clockField(field))
    if (field.kind === 'date') return withMonth(plainControl({ ...field, kind: 'text', class: 'date' }))
    return field.kind === 'people' ? people(field) : plainControl(field)
  }
  /** The browser's own would speak its own language. */
  function filesField(label, input, chosen) {
    if (chosen) input.files = chosen
    const names = h('span', { class: 'note' })
    const name = () => (names.textContent = [...input.files].map(file => file.name).join('、'))
    input.addEventListener('change', name)
    name()
    const add = h('span', { class: 'fs-btn' }, t('添加'))
    return h('label', null, label, input, h('span', { class: 'actions' }, add, names))
  }
  function plainControl({ name, label, kind = 'text', options, value = '', ...attributes }) {
    if (kind === 'check') {
      const input = h('input', { type: 'checkbox', name, checked: Boolean(value) })
      return h('label', { class: 'check' }, input, label)
    }
    const input =
      kind === 'select'
        ? h(
            'select',
            { name, ...attributes },
            ...options.map(([key, text]) => h('option', { value: key }, text)),
          )
        : h(kind === 'area' ? 'textarea' : 'input', {
            name,
            ...(kind !== 'area' && { type: kind }),
            ...attributes,
          })
    if (kind === 'file') return filesField(label, input, value)
    input.value = value
    return h('label', null, label, input)
  }

  /** The form of some fields, two of them side by side where they stand in a list of their own. */
  function form({
    fields,
    submitText = t('确定'),
    submit,
    cancelText = t('取消'),
    cancel,
    before = [],
    after = [],
  }) {
    const fault = h('p', { class: 'fault', role: 'alert' })
    let id = crypto.randomUUID()
    const done = h('button', { class: 'fs-btn theme-btn' }, submitText)
    const element = h(
      'form',
      {
        class: 'form',
        // the browser would speak its own language
        novalidate: '',
        async submit(event) {
          event.preventDefault()
          if (done.disabled) return
          const wrong = [...element.elements].find(({ validity }) => !validity.valid)
          if (wrong) {
            const name = wrong.labels[0]?.firstChild.textContent
            fault.textContent = wrong.validity.valueMissing
              ? t('请填写“{name}”', { name })
              : t('“{name}”填写有误', { name })
            return wrong.focus()
          }
          done.disabled = true
          fault.textContent = ''
          try {
            sentForm = id
            await submit(valuesOf(element))
            id = crypto.randomUUID()
          } catch (error) {
            fault.textContent = error.message
            // closed meanwhile: what was typed waits for the next opening
            if (!element.isConnected) say(error.message)
          }
          sentForm = undefined
          done.disabled = false
        },
      },
      ...before,
      ...fields.map(field =>
        Array.isArray(field) ? h('div', { class: 'pair' }, ...field.map(control)) : control(field),
      ),
      ...after,
      fault,
      h('div', { class: 'actions' }, cancel && button(cancelText, cancel), done),
    )
    return element
  }
  const valuesOf = element =>
    Object.fromEntries(
      [...element.elements]
        .filter(({ name }) => name)
        .map(({ name, type, value, checked, files }) => [
          name,
          type === 'checkbox' ? checked : (files ?? value.trim()),
        ]),
    )

  /**
   * A form before the page. `key` says for what it is: what was changed there comes back after Escape, but for the
   * fields in `given`, whose values were chosen anew.
   */
  function openForm({ title, key = title, given = [], submit, fields, ...more }) {
    const draft = { ...drafts.get(key) }
    for (const name of given) delete draft[name]
    const refill = field =>
      Array.isArray(field) ? field.map(refill) : { ...field, value: draft[field.name] ?? field.value }
    const dialog = h('dialog', { 'aria-label': title })
    const element = form({
      ...more,
      fields: fields.map(refill),
      before: [h('h1', null, title), ...(more.before ?? [])],
      cancel() {
        drafts.delete(key)
        dialog.remove()
      },
      async submit(values) {
        await submit(values)
        drafts.delete(key)
        dialog.remove()
      },
    })
    const shown = valuesOf(element)
    dialog.addEventListener('cancel', ({ target }) => {
      // whoever chooses no file goes on writing
      if (target !== dialog) return
      const values = valuesOf(element)
      const isChanged = ({ name }) => values[name] !== shown[name] || Object.hasOwn(draft, name)
      // what stands side by side belongs together, as the ends of an appointment do
      const kept = fields.map(field => [field].flat()).filter(group => group.some(isChanged))
      drafts.set(key, Object.fromEntries(kept.flat().map(({ name }) => [name, values[name]])))
      dialog.remove()
    })
    dialog.append(element)
    document.body.append(dialog)
    dialog.showModal()
  }

  /** Asks before something that cannot be undone. */
  const confirmed = (title, text, submitText, submit) =>
    openForm({ title, fields: [], before: [h('p', null, text)], submitText, submit })

  Object.assign(globalThis, {
    address,
    isInClient,
    language,
    t,
    ask,
    tell,
    hear,
    onEscape,
    say,
    button,
    mainButton,
    link,
    icon,
    iconButton,
    face,
    member,
    empty,
    box,
    table,
    section,
    facts,
    isWithin,
    bar,
    opened,
    openWithin: open,
    openedBar,
    tabs,
    show,
    form,
    openForm,
    confirmed,
  })
}
