// Calls some colleagues together.
{
  const service = '/sorrel-ec-logger/oa-audio'
  const chosen = new Set()
  const start = async () => {
    const { url } = await ask(`${service}/start`, { members: [...chosen] })
    location.href = url
  }
  const row = person => {
    const { id, name, title } = person
    const change = ({ target }) => (target.checked ? chosen.add(id) : chosen.delete(id))
    return h(
      'label',
      { class: 'row opens' },
      h('input', { type: 'checkbox', checked: chosen.has(id), change }),
      face(person),
      h('span', { class: 'wide' }, name, h('span', { class: 'note', style: 'display:block' }, title)),
    )
  }
  show(
    () => ask('/sorrel-ec-base/zul-wh/zeq-bridge/colleagues'),
    people => [
      bar(t('语音会议'), mainButton(t('开始呼叫'), start)),
      h('main', null, box(...people.map(row))),
    ],
  )
}
