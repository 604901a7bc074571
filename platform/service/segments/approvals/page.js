// Approvals: what waits for the member, what he has asked for, and the document behind each.
{
  const service = '/sorrel-ec-iform/approvals'
  /** What a browser can show. It saves all others. */
  const isShown = name => /\.(png|jpe?g|gif|webp|pdf|txt)$/i.test(name)
  const named = address.get('todo') ?? address.get('todoPrimaryId')
  if (named && !location.hash) location.replace(`#${encodeURIComponent(named)}`)

  // The tab and the waiting list live outside the drawing functions, so they outlast each redraw.
  let tab = 'waiting'
  let waiting = []

  // The lists are fetched even while a document is open, because a decision looks up the next
  // request in `waiting`.
  async function load() {
    const lists = await ask(`${service}/lists`)
    ;({ waiting } = lists)
    // Without an opened id `document` is falsy, and that is what makes the page draw the lists.
    return {
      lists,
      document: opened() && (await ask(`${service}/document?id=${encodeURIComponent(opened())}`)),
    }
  }

  const attachment = ({ id, name }) =>
    h(
      'a',
      { href: `/static/files/${id}`, target: '_blank', download: isShown(name) ? undefined : name },
      name,
    )

  const row = ({ id, title, content, state, createdAt }) =>
    h(
      'button',
      { class: 'row', id: `row-${id}`, click: () => openWithin(id) },
      h(
        'span',
        { class: 'wide' },
        h('span', { class: 'line' }, title),
        h('span', { class: 'note line' }, inOwnWords(content)),
      ),
      stateTag(state),
      h('span', { class: 'note' }, moment(createdAt)),
    )

  const nothing = { waiting: t('没有待审批的事项'), done: t('还没有处理过审批'), own: t('还没有提交过申请') }
  function drawLists(lists) {
    // The `|| ''` keeps a count of 0 from being shown beside the tab's name.
    const names = {
      waiting: `${t('待我审批')} ${lists.waiting.length || ''}`,
      done: t('我已处理'),
      own: t('我发起的'),
    }
    const choose = key => {
      tab = key
      return refresh()
    }
    const rows = lists[tab].map(row)
    return [
      bar(tabs(names, tab, choose), mainButton(t('发起申请'), chooseForm)),
      h('main', null, box(...(rows.length ? rows : [empty(nothing[tab])]))),
    ]
  }

  function drawDocument(found) {
    const { id, title, content, state, starter, starterPerson, department, handler, createdAt, finishedAt } =
      found
    // A request without form fields still gets one row, made of its content. `files` has no
    // default, so the service has to send an array even when nothing is attached.
    const {
      fields = [[t('内容'), inOwnWords(content)]],
      files,
      opinion,
      warning,
      mayDecide,
      mayWithdraw,
    } = found
    // A document that the link itself named was not reached from the lists here, so within a host
    // page the way back is the browser's history; otherwise the hash is cleared and the lists are
    // drawn.
    const back = () => (isWithin && id === named ? history.back() : (openWithin(), refresh()))
    const field = h('textarea', {
      'aria-label': t('审批意见'),
      placeholder: t('审批意见，退回时必填'),
      maxlength: 500,
    })
    // Takes the outcome first and returns the click handler. `detail` is the browser's click
    // count: 1 for a single press, 0 for the keyboard, 2 for the second press of a double one,
    // which is dropped.
    const choose = outcome => async event => {
      // a double press means the one that it began on, and not what has taken its place
      if (event.detail > 1) return
      await ask(`${service}/decide`, { id, outcome, opinion: field.value.trim() })
      say(`${title} · ${requestStates[outcome][0]}`)
      // on to what follows in the list
      const next = waiting[waiting.findIndex(one => one.id === id) + 1]
      // `waiting` is still the list from the last load, so the decided request is in its old
      // place. With a, b and c waiting, deciding b opens c, and deciding c goes back.
      if (next) openWithin(next.id)
      else await back()
    }
    const withdraw = () =>
      confirmed(t('撤回申请'), t('确认要撤回“{title}”吗？', { title }), t('撤回申请'), async () => {
        await ask(`${service}/withdraw`, { id })
        await refresh()
      })
    // A withdrawal is the starter's own act; any other end of a request is put down to the
    // handler.
    const who = state === 'withdrawn' ? starter : handler
    // False while the request is open, so the second step falls back to the handler's pending
    // entry, which has no date and no opinion.
    const decided = state !== 'open' && [`${who} · ${requestStates[state][0]}`, finishedAt, opinion]
    const steps = [[`${starter} · ${t('提交申请')}`, createdAt], decided || [`${handler} · ${t('审批中')}`]]
    return [
      openedBar(title, back, stateTag(state), mayWithdraw && button(t('撤回申请'), withdraw)),
      h(
        'main',
        null,
        box(
          warning && h('p', { class: 'text danger', role: 'note' }, warning),
          facts([
            [t('申请人'), h('span', { class: 'guest' }, member(starterPerson), starter)],
            [t('部门'), department],
            ...fields.map(([name, value]) => [t(name), inOwnWords(value)]),
            [t('附件'), files.length > 0 && h('span', { class: 'actions' }, ...files.map(attachment))],
          ]),
        ),
        section(
          t('审批流程'),
          box(
            ...steps.map(([name, date, text]) =>
              h(
                'div',
                { class: 'row' },
                h(
                  'span',
                  { class: 'wide' },
                  name,
                  text && h('span', { class: 'note text', style: 'display:block' }, text),
                ),
                date && h('span', { class: 'note' }, moment(date)),
              ),
            ),
          ),
        ),
        mayDecide &&
          box(
            h(
              'div',
              { class: 'form' },
              field,
              h(
                'div',
                { class: 'actions' },
                button(t('退回'), choose('reject')),
                mainButton(t('同意'), choose('agree')),
              ),
            ),
          ),
      ),
    ]
  }

  // The dialog is built anew for each opening and removed from the page on every way out, so none
  // pile up in the body.
  async function chooseForm() {
    const forms = await ask(`${service}/forms`)
    const dialog = h('dialog', {
      'aria-label': t('发起申请'),
      // Escape fires `cancel`; by itself the browser would only close the dialog and leave the
      // element in the page.
      cancel: () => dialog.remove(),
      // A press on the backdrop has the dialog itself as its target, while one on the content has
      // an inner element.
      click: event => event.target === dialog && dialog.remove(),
    })
    const choices = forms.map(form =>
      h(
        'button',
        { class: 'row', click: () => (dialog.remove(), fill(form)) },
        h('span', { class: 'wide' }, t(form.name)),
      ),
    )
    dialog.append(
      h(
        'header',
        { class: 'bar' },
        h('h1', null, t('发起申请')),
        iconButton('x', t('关闭'), () => dialog.remove()),
      ),
      box(...choices),
    )
    document.body.append(dialog)
    dialog.showModal()
  }
  // The tab is switched before the new request opens, so that going back from it shows the
  // member's own requests.
  const fill = form =>
    requestForm({ ...form, name: t(form.name) }, async id => {
      tab = 'own'
      openWithin(id)
    })

  // Each redraw loads first and then picks the view. A changed hash runs the same path, so the
  // browser's back and forward buttons work too.
  const refresh = show(load, ({ lists, document }) => (document ? drawDocument(document) : drawLists(lists)))
  addEventListener('hashchange', () => refresh())
}
