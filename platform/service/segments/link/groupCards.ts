/*
 * Lists the cards in a group's settings and serves the content of each. The list gives every card
 * a `callBackUrl` that leads to the second route, where the gid in the path lets `groupOf` find
 * the group again.
 */
import { Refusal } from '../../http/reply'
import type { Routes } from '../../http/routes'
import { groupOf } from './groupOf'

/** What applications have put on top of a group's chat. A card's content comes from the application itself. */
export const cardRoutes: Routes = {
  'GET /groupCard/pc/getList': call => {
    const { gid, settings } = groupOf(call)
    const cardList = (settings.cards ?? []).map(({ id, created }) => ({
      id,
      callBackUrl: `${call.backend.url}/sorrel-ec-link/groupCard/content/${gid}/${id}`,
      createTime: created,
    }))
    return { groupId: String(gid), cardList }
  },
  'GET /groupCard/content/:gid/:card': call => {
    const card = groupOf(call).settings.cards?.find(({ id }) => id === call.params.card)
    if (!card) throw new Refusal(404, '卡片不存在')
    // A ranking of { A: 3, B: 5 } becomes [{ name: 'A', data: 3 }, { name: 'B', data: 5 }].
    const rankBarDataSet = Object.entries(card.ranking).map(([name, data]) => ({ name, data }))
    return {
      titleZone: { text: card.title, icon: `${call.backend.url}/static/icons/${card.icon}.svg` },
      webUrl: `/sorrel-ec-link/zul-wh/groupapp/index.html#/card/${card.id}`,
      contentZone: [{ type: 'rankBarView', data: { rankBarDataSet } }],
    }
  },
}
