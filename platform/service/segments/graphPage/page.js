// Searches the company's graphs, and shows what was found with the client's own view.
;(async () => {
  const base = '/ombra-aip-service/kg'
  const kgid = decodeURIComponent(location.pathname.split('/').pop())
  // by this name the view asks for the language of the page around it
  globalThis.lang = { langType: language }

  const place = h('main', { class: 'graph' })
  const persons = h('span', { class: 'note' })
  const hint = t('搜索同事、部门和文档')
  const field = h('input', { type: 'search', placeholder: hint, 'aria-label': hint })
  const search = event => {
    event.preventDefault()
    void find(field.value.trim())
  }
  document.body.append(bar(t('知识图谱'), persons, h('form', { submit: search }, field)), place)

  const { showGraph } = await import(`${base}/static/graph.js`)
  let graph
  let newest = 0

  const showPerson = ({ property = [] }) => {
    const id = property.find(({ columnName }) => columnName === 'user_id')?.value.value
    if (id) tell({ type: 'showUserInfo', vltUserId: id, memberId: id.slice(1) })
  }

  async function ask(query) {
    const response = await fetch(`${base}/graph/atlas/kqa/query?isAjax=1`, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify({ syncreticCode: kgid, query, returnNum: null, level: 2, isMobile: 0 }),
    })
    const { status, result } = await response.json()
    if (status !== 1) throw new Error('no answer')
    return result.groupedData
  }

  async function find(keyword) {
    const own = ++newest
    try {
      const groupedData = await ask(keyword)
      if (own !== newest) return
      if (graph) return graph.update({ keyword, groupedData })
      const onGraphChange = ({ data }) =>
        (persons.textContent = data.length ? t('{count} 位同事', { count: data.length }) : '')
      const shown = { kgid, keyword, groupedData, switchGraph: true, onGraphChange, onDblClick: showPerson }
      graph = showGraph(place, shown)
    } catch {
      say(t('网络异常，请稍后再试'))
    }
  }

  // the client has written the question into the address twice over
  field.value = decodeURIComponent(address.get('search') ?? '')
  await find(field.value)
})()
