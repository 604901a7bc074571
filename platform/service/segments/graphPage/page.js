// Searches the company's graphs and shows what was found, with the client's own view.
;(async () => {
  const base = '/ombra-aip-service/kg'
  const kgid = decodeURIComponent(location.pathname.split('/').pop())
  const place = document.querySelector('main')
  const field = h('input', { type: 'search', placeholder: '搜索同事、部门、文档', 'aria-label': '搜索' })
  const persons = h('span', { class: 'persons' })
  const search = event => {
    event?.preventDefault()
    show(field.value.trim())
  }
  document.body.prepend(h('form', { submit: search }, h('h1', null, '知识图谱'), field, persons))

  const { showGraph } = await import(`${base}/static/graph.js`)
  let graph

  const showPerson = ({ property = [] }) => {
    const id = property.find(({ columnName }) => columnName === 'user_id')?.value.value
    if (id) globalThis.korvane?.sendToWindow({ type: 'showUserInfo', vltUserId: id, memberId: id.slice(1) })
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

  async function show(query) {
    try {
      const groupedData = await ask(query)
      if (graph) return graph.update({ keyword: query, groupedData })
      graph = showGraph(place, {
        kgid,
        keyword: query,
        groupedData,
        switchGraph: true,
        onGraphChange: ({ data }) => (persons.textContent = data.length ? `${data.length} 位同事` : ''),
        onDblClick: showPerson,
      })
    } catch {
      persons.textContent = '查询失败，请重试'
    }
  }

  // the client has written the question into the address twice over
  field.value = decodeURIComponent(new URLSearchParams(location.search).get('search') ?? '')
  await show(field.value)
})()
