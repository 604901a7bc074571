// Beside a chat: its applications, the cards on top of it, its services, or its polls, by the page's address.
{
  const service = '/sorrel-ec-link/zul-wh/groupapp'
  // The hash can carry a route and a query of its own: "#/topList/42?a=1" gives the route
  // "topList/42" and the search "a=1". The defaults serve an address without either.
  const [route = '', search = ''] = location.hash.replace(/^#\/?/, '').split('?')
  // The group is looked for in the address, then in the hash's query, then in the last part of the
  // route, which is "42" for "topList/42".
  const groupId =
    address.get('groupId') ?? new URLSearchParams(search).get('groupId') ?? route.split('/').at(-1)
  const close = iconButton('x', t('关闭'), () => tell({ type: 'close' }))

  // Makes a click handler. The order counts: the change is stored first, then the client is told,
  // then the page reads the group again. If `ask` rejects, the two later steps do not happen.
  // `refresh` is looked up at the click, when it has its final value.
  const change = (path, body, told) => async () => {
    await ask(`${service}/${path}`, { groupId, ...body })
    // Poll changes pass no `told`, so they redraw this page without a message to the client.
    if (told) tell({ type: told })
    await refresh()
  }
  const listOf = (rows, nothing) => box(...(rows.length ? rows : [empty(nothing)]))

  const app = isAdmin => found => {
    const { code, name, icon: picture, isShown } = found
    // Sends the opposite of the state on display, so one button serves to turn the application on
    // and off.
    const turn = change('app', { code, isShown: !isShown }, 'REFRESH_APP_LIST')
    return h(
      'div',
      { class: 'row' },
      h('img', { src: picture, alt: '', width: 24, height: 24 }),
      h('span', { class: 'wide line' }, name),
      isAdmin
        ? button(isShown ? t('停用') : t('启用'), turn)
        : !isShown && h('span', { class: 'tag' }, t('已停用')),
    )
  }
  const card =
    isAdmin =>
    ({ id, title, created }) =>
      h(
        'div',
        { class: 'row' },
        h('span', { class: 'wide line' }, title),
        h('span', { class: 'note' }, moment(created)),
        isAdmin && link(t('取消置顶'), change('card/remove', { id }, 'REFRESH_APP_POST')),
      )
  const code = isAdmin => one =>
    h(
      'div',
      { class: 'row' },
      h('span', { class: 'wide line' }, one),
      isAdmin && link(t('删除'), change('service/remove', { code: one }, 'REFRESH_CERTIFY_COUNT')),
    )

  function poll({ id, question, options, creator, isOwn }) {
    // The sum of votes gives each option's bar its share: 3 of 4 votes fill 75% of the width.
    // Without any votes the width is set to 0, since dividing by zero would give NaN.
    const all = options.reduce((sum, { voters }) => sum + voters.length, 0)
    // `index` is what the server compares with its own option positions, so the options must be
    // drawn in the order received. Pressing the chosen one sends `isChosen` false, which takes the
    // vote back.
    const option = ({ text, voters, isChosen }, index) =>
      button(
        [
          h('span', { class: 'wide line' }, text),
          isChosen && icon('check'),
          h('span', { class: 'note' }, String(voters.length)),
        ],
        change('poll/vote', { id, option: index, isChosen: !isChosen }),
        {
          id: `${id}-${index}`,
          class: `row ${isChosen ? 'chosen' : ''}`,
          title: voters.join('、'),
          'aria-pressed': String(isChosen),
          style: `background-size:${all ? (voters.length / all) * 100 : 0}% 100%`,
        },
      )
    return box(
      h('p', { class: 'text' }, h('b', null, question), h('span', { class: 'note' }, `  ${creator}`)),
      h('div', { class: 'options' }, ...options.map(option)),
      isOwn && h('p', { class: 'text' }, link(t('删除'), change('poll/remove', { id }))),
    )
  }

  // `change` only returns a handler, so it is called at once here, and the form gets its promise.
  const asking = (title, fields, path, told) => () =>
    openForm({ title, fields, submitText: t('保存'), submit: values => change(path, values, told)() })
  // The options travel as one text; the server splits it into lines and drops blank and repeated
  // ones.
  const newPoll = asking(
    t('发起投票'),
    [
      { name: 'question', label: t('主题'), required: true, maxlength: 200, autofocus: true },
      { name: 'options', label: t('选项，每行一个'), kind: 'area', required: true, maxlength: 2000 },
    ],
    'poll',
  )
  const newService = asking(
    t('添加服务编码'),
    [{ name: 'code', label: t('服务编码'), required: true, maxlength: 100, autofocus: true }],
    'service',
    'REFRESH_CERTIFY_COUNT',
  )

  /** What the page is for, by its address: title, button, content. */
  const views = [
    [
      /XTQUNTOUPIAO/,
      ({ polls }) => [
        t('群投票'),
        mainButton(t('发起投票'), newPoll),
        ...(polls.length ? polls.map(poll) : [empty(t('还没有投票'))]),
      ],
    ],
    [
      /topList/,
      ({ isAdmin, cards }) => [t('置顶卡片'), null, listOf(cards.map(card(isAdmin)), t('没有置顶的卡片'))],
    ],
    [
      /robot\/index/,
      ({ isAdmin, services }) => [
        t('企业服务编码认证'),
        isAdmin && mainButton(t('添加'), newService),
        listOf(services.map(code(isAdmin)), t('还没有认证的服务编码')),
      ],
    ],
    [/./, ({ isAdmin, apps }) => [t('群应用管理'), null, listOf(apps.map(app(isAdmin)), t('暂无内容'))]],
  ]
  // The first match wins, so the specific patterns must stay above `/./`. That last one matches
  // any address, because a path has at least its slash, and so a view is found for each.
  const [, view] = views.find(([pattern]) =>
    pattern.test(location.pathname + location.search + location.hash),
  )

  // A stand-by that does nothing until the group's page is shown; `change` closes over this
  // variable, not over its first value.
  let refresh = () => {}
  // This page is fixed text and needs no group, so nothing is requested for it.
  if (route === 'noChatRecord') {
    const reasons = [
      t('您加入群聊之前的消息不会显示。'),
      t('被撤回或清空的消息无法找回。'),
      t('可以换一个更短的关键词再试。'),
    ]
    document.title = t('找不到聊天记录？')
    document.body.prepend(
      bar(document.title),
      h('main', null, ...reasons.map(text => box(h('p', { class: 'text' }, text)))),
    )
  } else {
    refresh = show(
      () => ask(`${service}/group?groupId=${encodeURIComponent(groupId)}`),
      group => {
        // A view returns its title, then its tool, then any number of content parts. The tool's
        // place must be filled even without a button, hence the null in some views; otherwise the
        // first part would land in the bar.
        const [title, tool, ...content] = view(group)
        document.title = title
        return [bar(title, tool, close), h('main', null, ...content)]
      },
    )
  }
}
