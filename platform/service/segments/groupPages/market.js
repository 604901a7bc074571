// All AI agents of the company, and which of them the member keeps at hand.
{
  const service = '/sorrel-ec-link'
  const load = async () => {
    const [all, { digitalList }] = await Promise.all([
      ask(`${service}/categoryContent/mobile/getDigitalUserList`),
      ask(`${service}/commonDigital/pc/getList`),
    ])
    return { all, common: digitalList.map(({ staffId }) => staffId) }
  }
  const row = common => agent => {
    const { staffId, name, avatar, description } = agent
    const isCommon = common.includes(staffId)
    const change = async () => {
      await ask(`${service}/commonDigital/pc/${isCommon ? 'delete' : 'add'}`, { staffId })
      await refresh()
    }
    return h(
      'div',
      { class: 'row' },
      face({ name, photo: avatar }),
      h('span', { class: 'wide' }, name, h('span', { class: 'note line' }, description)),
      button(isCommon ? t('从常用移除') : t('添加到常用'), change, { id: `agent-${staffId}` }),
    )
  }
  const refresh = show(load, ({ all, common }) => [
    bar(t('智能体')),
    h('main', null, box(...all.map(row(common)))),
  ])
}
