// The web app in which a member talks with an AI agent. The client hands it `$appInfo` and says "apiready".
;(() => {
  const texts = {
    en_US: {
      智能体: 'AI agent',
      输入问题: 'Ask something',
      发送: 'Send',
      关闭: 'Close',
      'Enter 发送 / Ctrl+Enter 换行': 'Enter sends / Ctrl+Enter new line',
      '发送中...': 'Sending...',
      发送失败: 'Not sent',
      '历史消息加载失败，': 'The messages could not be loaded. ',
      重新加载: 'Try again',
      有什么可以帮您: 'How can I help you?',
    },
    zh_TW: {
      智能体: '智慧體',
      输入问题: '輸入問題',
      发送: '發送',
      关闭: '關閉',
      'Enter 发送 / Ctrl+Enter 换行': 'Enter 發送 / Ctrl+Enter 換行',
      '发送中...': '發送中...',
      发送失败: '發送失敗',
      '历史消息加载失败，': '歷史訊息載入失敗，',
      重新加载: '重新載入',
      有什么可以帮您: '有什麼可以幫您',
    },
  }
  const t = text => texts[korvane.locale]?.[text] ?? text

  let roomId = ''
  let agent = {}
  let user = {}
  const shown = new Map()
  let hasMore = true
  let loading = false

  const call = (eventType, data) =>
    korvane.cmd('send-message', { app: 'secretary-app', eventType, roomId, ...data })

  const close = () => korvane.cmd('close-app')
  const closeButton = h(
    'button',
    { type: 'button', class: 'close', 'aria-label': t('关闭'), click: close },
    '×',
  )
  const title = h('h1')
  const about = h('p')
  const list = h('div', { class: 'messages', scroll: () => list.scrollTop < 80 && loadEarlier() })
  const field = h('textarea', { rows: '1', placeholder: t('输入问题'), input: enable, keydown: onKey })
  const button = h('button', { class: 'fs-btn theme-btn send', disabled: true }, t('发送'))
  const hint = h('span', { class: 'hint' }, t('Enter 发送 / Ctrl+Enter 换行'))
  const form = h('form', { submit: onSubmit }, field, hint, button)
  const thinking = h(
    'div',
    { class: 'message' },
    h('div', { class: 'bubble thinking' }, h('i'), h('i'), h('i')),
  )
  document.body.append(h('header', null, title, about), list, form)

  /** What was written and not asked stays over a look at another chat. */
  const draft = () => `draft ${user.member_id ?? ''} ${roomId}`
  function enable() {
    button.disabled = !field.value.trim()
    if (field.value) localStorage.setItem(draft(), field.value)
    else localStorage.removeItem(draft())
  }

  /** Questions of which nobody has said yet that they have arrived. */
  const onTheirWay = () => `asked ${user.member_id ?? ''} ${roomId}`
  const asked = () => JSON.parse(localStorage.getItem(onTheirWay()) ?? '[]')
  const keepAsked = questions => localStorage.setItem(onTheirWay(), JSON.stringify(questions))
  const forget = id => keepAsked(asked().filter(({ messageId }) => messageId !== id))

  /** The numbers of those that did so in this visit. */
  const givenBack = new Set()
  /** One that did not arrive stands in the field again. Behind what is being written there it waits for the next visit. */
  function takeBack(id) {
    const question = asked().find(({ messageId }) => messageId === id)
    if (!question || field.value) return
    forget(id)
    givenBack.add(id)
    field.value = question.message
    enable()
  }

  /** In ms: the client gives a question up after ten seconds. */
  const longestWay = 11_000
  /** The user has looked at another chat meanwhile, and has not heard what became of them. */
  async function lookForAsked() {
    const questions = asked()
    const wait = Math.max(...questions.map(({ since }) => since + longestWay - Date.now()))
    if (wait > 0) {
      await new Promise(done => setTimeout(done, wait))
      add(await call('loadSecretaryMessages', { size: 20 }))
      draw()
    }
    for (const { messageId, date } of questions) {
      const isKnown = shown.has(messageId) || (shown.size && date < oldest().date)
      if (isKnown) forget(messageId)
      else takeBack(messageId)
    }
  }

  function onKey(event) {
    if (event.key !== 'Enter' || event.isComposing || event.shiftKey) return
    event.preventDefault()
    if (!event.ctrlKey) return form.requestSubmit()
    field.setRangeText('\n', field.selectionStart, field.selectionEnd, 'end')
    enable()
  }

  function onSubmit(event) {
    event.preventDefault()
    const text = field.value.trim()
    if (!text) return
    field.value = ''
    enable()
    void send(text)
  }

  /** The texts of a card, which says nothing beside it. */
  const cardText = extend => {
    const { customData } = typeof extend === 'string' ? JSON.parse(extend) : (extend ?? {})
    const texts = customData?.contentZone?.map(({ data }) => data?.text).filter(Boolean)
    return texts?.join('\n')
  }

  /** What a message says, whether it comes with its record around or not. */
  function textOf({ message, largeTextContent }) {
    for (const text of [largeTextContent, message]) {
      if (!text) continue
      try {
        const body = JSON.parse(text)
        return cardText(body?.extend) || (typeof body?.content === 'string' ? body.content : String(text))
      } catch {
        return String(text)
      }
    }
    return ''
  }

  const face = ({ avatar, photo } = {}) => {
    const address = avatar || photo
    return (
      address && h('img', { class: 'face', src: address, alt: '', error: event => event.target.remove() })
    )
  }

  function elementOf(message) {
    const isOwn = message.direction === 1
    const bubble = h('div', { class: 'bubble' }, textOf(message))
    return h('div', { class: isOwn ? 'message own' : 'message' }, face(isOwn ? user : agent), bubble)
  }

  const isAtEnd = () => list.scrollHeight - list.scrollTop - list.clientHeight < 60
  const toEnd = () => (list.scrollTop = list.scrollHeight)

  const timeOf = date => {
    const language = korvane.locale?.replace('_', '-') || 'zh-CN'
    const time = new Intl.DateTimeFormat('zh-CN', { hour: '2-digit', minute: '2-digit' }).format(date)
    const isToday = new Date(date).toDateString() === new Date().toDateString()
    return isToday
      ? time
      : `${new Intl.DateTimeFormat(language, { month: 'long', day: 'numeric' }).format(date)} ${time}`
  }

  /** The service numbers what has arrived. An answer may come in the same moment as its question. */
  const numberOf = ({ sessionVersion }) => sessionVersion ?? Infinity
  const inOrder = (one, other) =>
    numberOf(one) === numberOf(other) ? one.date - other.date : numberOf(one) - numberOf(other)

  /** In the order of time, with the time above whatever follows a longer pause. */
  function draw() {
    const known = [...shown.values()].sort(inOrder)
    let last = 0
    const rows = known.flatMap(message => {
      const isLater = message.date - last > 5 * 60_000
      last = message.date
      message.element ??= elementOf(message)
      return isLater ? [h('p', { class: 'time' }, timeOf(message.date)), message.element] : [message.element]
    })
    const waits = thinking.isConnected
    list.replaceChildren(...(rows.length ? rows : [h('p', { class: 'notice' }, t('有什么可以帮您'))]))
    if (waits) list.append(thinking)
  }

  function add(messages) {
    for (const message of messages) if (!shown.has(message.messageId)) shown.set(message.messageId, message)
  }

  const oldest = () => [...shown.values()].reduce((one, other) => (other.date < one.date ? other : one))

  async function loadEarlier() {
    if (loading || !hasMore || !shown.size) return
    loading = true
    const { sessionVersion } = oldest()
    try {
      const height = list.scrollHeight
      add(await call('loadSecretaryMessages', { sessionVersion, size: 20 }))
      draw()
      list.scrollTop += list.scrollHeight - height
    } catch (error) {
      hasMore = !isBeginning(error)
    }
    loading = false
  }

  /** The client gives no reason when nothing older exists. */
  const isBeginning = error => /secretary-app: ?$/.test(String(error))

  async function loadNewest() {
    try {
      add(await call('loadSecretaryMessages', { size: 20 }))
      draw()
      toEnd()
      void call('markSecretaryMessageRead')
      void lookForAsked().catch(() => {})
    } catch (error) {
      if (isBeginning(error)) {
        void lookForAsked().catch(() => {})
        return draw()
      }
      const again = h('button', { type: 'button', click: loadNewest }, t('重新加载'))
      if (!shown.size) list.replaceChildren(h('p', { class: 'notice' }, t('历史消息加载失败，'), again))
    }
  }

  async function send(text) {
    const state = h('span', { class: 'state' })
    try {
      const { messageId, date } = await call('sendSecretaryMessage', { type: 2, message: text })
      const message = { messageId, date, direction: 1, message: text }
      keepAsked([...asked(), { messageId, date, message: text, since: Date.now() }])
      message.element = elementOf(message)
      message.element.append(state)
      message.state = state
      shown.set(messageId, message)
      draw()
      list.append(thinking)
    } catch {
      // what was written is not lost
      field.value = text
      enable()
    }
    toEnd()
  }

  const hasFailed = ({ state }) => state?.classList.contains('failed')
  const countedAsLost = known => hasFailed(known) || givenBack.has(known.messageId)
  /** It left after all, once a slow line went on. Whoever still finds it in the field would ask twice. */
  function takeOut(known) {
    givenBack.delete(known.messageId)
    if (known.state) known.state.textContent = ''
    known.state?.classList.remove('failed')
    if (field.value !== textOf(known)) return
    field.value = ''
    enable()
  }

  /** An answer says that its question has arrived; one asked elsewhere in the client is still missing here. */
  async function completeQuestions() {
    const question = [...shown.values()].filter(known => known.state && !hasFailed(known)).at(-1)
    if (question) {
      question.state.textContent = ''
      forget(question.messageId)
    }
    const follows = isAtEnd()
    const arrived = await call('loadSecretaryMessages', { size: 20 }).catch(() => [])
    add(arrived)
    for (const { messageId, sessionVersion } of arrived) {
      const known = shown.get(messageId)
      // its number puts it above its answer
      if (countedAsLost(known)) takeOut(Object.assign(known, { sessionVersion }))
    }
    draw()
    if (follows) toEnd()
  }

  const states = { 0: () => t('发送中...'), 1: () => t('发送失败'), 2: () => '' }

  const pushes = {
    onSecretaryMessageReceived(message) {
      const follows = isAtEnd()
      if (message.direction !== 1) thinking.remove()
      add([message])
      draw()
      if (follows) toEnd()
      if (message.direction !== 1) void completeQuestions()
    },
    onSecretaryMessageSendStatusChange({ messageId, sendStatus, sessionVersion }) {
      const message = shown.get(messageId)
      if (!message?.state) return
      if (sessionVersion) message.sessionVersion = sessionVersion
      message.state.textContent = states[sendStatus]?.() ?? ''
      message.state.classList.toggle('failed', sendStatus === 1)
      if (sendStatus === 2) forget(messageId)
      if (sendStatus !== 1) return
      thinking.remove()
      takeBack(messageId)
    },
    onSecretaryMessageLargeTextUpdate(message) {
      const known = shown.get(message.messageId)
      if (!known) return
      shown.set(message.messageId, message)
      draw()
    },
    AISearchContextChange: ({ message }) => send(message),
  }
  addEventListener('message', ({ data }) => {
    if (data?.messageSource === 'korvanePreload' && Object.hasOwn(pushes, data.type))
      pushes[data.type](data.data)
  })

  /** An answer in a group that the client itself cannot draw, below its question. */
  function preview({ replyMessage, robotMessage, staffInfo, rosterInfo }) {
    agent = staffInfo
    user = rosterInfo
    title.textContent = agent.name
    form.remove()
    hasMore = false
    add([{ ...replyMessage, direction: 1 }, robotMessage])
    draw()
  }

  /** Others let the member ask something from where he is. */
  window.vpa = { sendMessage: ({ msg }) => msg && send(String(msg)) }

  document.addEventListener('apiready', async ({ detail }) => {
    const { param, _ctx } = detail
    user = _ctx?.userInfo ?? {}
    roomId = param.sysid || (param.staffId ? `ipa_${param.staffId}` : '')
    // beside a chat it can go; on the page of the agents it is the page
    if (param.scene !== 'secretary') {
      document.querySelector('header').append(closeButton)
      document.onkeydown = ({ key, isComposing }) => {
        if (key === 'Escape' && !isComposing) close()
      }
    }
    if (param.scene === 'messagePreviewer') return preview(param.extendParams)
    agent = await call('getSecretaryIMSetting').catch(() => ({}))
    title.textContent = agent.name || t('智能体')
    about.textContent = agent.description ?? ''
    if (!field.value) {
      field.value = localStorage.getItem(draft()) ?? ''
      enable()
    }
    await loadNewest()
    field.focus()
    if (param.AISearchContext?.message) void send(param.AISearchContext.message)
  })
})()
