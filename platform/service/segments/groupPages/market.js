// All AI agents of the company, and which of them the member keeps at hand.
{
  const service = '/sorrel-ec-link'
  const load = async () => {
    // The three requests do not depend on each other, so they run together; if one fails, the
    // page's whole load fails.
    const [all, { digitalList }, { userInfo }] = await Promise.all([
      ask(`${service}/categoryContent/mobile/getDigitalUserList`),
      ask(`${service}/commonDigital/pc/getList`),
      ask('/ombra-apcom-workbench/portal/layout2/index'),
    ])
    // Only the ids of the kept agents are needed, to test each agent of the full list against
    // them.
    return { all, common: digitalList.map(({ staffId }) => staffId), userInfo }
  }
  const row =
    (common, { tenant_id: tenantId, vlt_user_id: vltUserId }) =>
    agent => {
      const { staffId, name, avatar, description } = agent
      const isCommon = common.includes(staffId)
      // The same button adds or removes, by the state last loaded. `refresh` is declared further
      // down, which works because this runs at a click, after that line.
      const change = async () => {
        await ask(`${service}/commonDigital/pc/${isCommon ? 'delete' : 'add'}`, { staffId })
        await refresh()
      }
      // the client knows the talk with an agent by this id
      const open = () => tell({ type: 'switchToAgent', staffId: `ipa_${staffId}`, tenantId, vltUserId })
      const about = h('span', { class: 'note line' }, description)
      return h(
        'div',
        { class: 'row opens', click: open },
        face({ name, photo: avatar }),
        button([name, about], open, { class: 'wide' }),
        button(isCommon ? t('从常用移除') : t('添加到常用'), change, { id: `agent-${staffId}` }),
      )
    }
  // Each refresh repeats all three requests and draws the rows anew.
  const refresh = show(load, ({ all, common, userInfo }) => [
    bar(t('智能体')),
    h('main', null, box(...all.map(row(common, userInfo)))),
  ])
}
