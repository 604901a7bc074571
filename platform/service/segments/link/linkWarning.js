// Stands between a link that nobody has vouched for and the page behind it. The address says which, and how bad.
{
  const [path, query] = location.hash.split('?')
  const target = new URLSearchParams(query).get('referrerUrl') ?? ''
  const isBlocked = path.endsWith('/abort')
  const verdict = isBlocked
    ? t('该链接存在安全风险，已停止访问。')
    : t('即将离开本客户端，请确认链接来源可信，不要在打开的页面中输入账号和密码。')
  const mayGoOn = !isBlocked && /^https?:/i.test(target)
  const goOn =
    mayGoOn &&
    h('a', { class: 'fs-btn theme-btn', target: '_blank', rel: 'noreferrer', href: target }, t('继续访问'))
  document.body.prepend(
    bar(t('链接安全提醒'), goOn),
    h('main', null, box(h('p', { class: 'text' }, verdict), h('p', { class: 'text' }, target))),
  )
}
