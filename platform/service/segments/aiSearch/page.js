// The answer to what was typed into the search box. It tells the client how much room it wants.
{
  const question = new URLSearchParams(location.hash.slice(location.hash.indexOf('?'))).get('keyword') ?? ''
  const load = () =>
    ask(`/ombra-apcom-search/zul-wh/clientAISearch/answer?question=${encodeURIComponent(question)}`)
  const draw = answer => {
    const askOn = () => tell({ action: 'openAiSearchAgent', data: { withContext: true } })
    const text = h('p', { class: 'text' }, `${answer}\n`, link(t('继续追问'), askOn))
    const page = h('main', null, box(h('h2', null, question), text))
    setTimeout(() => tell({ action: 'setAiSearchWebCardHeight', data: page.scrollHeight }))
    return page
  }
  show(load, draw)
}
