// Shows with whom somebody works, by the assistant's own graph.
/* global vpa */
import { h } from 'vue'

/**
 * Draws the graph around one person within a common card, and lets a press on a node lead further.
 */
export default () => ({
  props: ['id', 'data'],
  setup({ data }) {
    const { cards } = vpa.__shared
    const { KnowledgeGraphView, getKGBaseUrl, openContactsCard, openPage } = vpa

    // Each level has a default, so a node without `appParams` or `data` does not throw. A user id
    // goes before any page, the node's own url before the nested one, and a node with none of them
    // does nothing.
    function open({ url, appParams: { data: { userId, url: page } = {} } = {} }) {
      if (userId) openContactsCard({ vltUserId: userId })
      else if (url || page) openPage({ url: url || page })
    }
    const graph = () =>
      h('div', { style: 'height: 280px' }, [
        h(KnowledgeGraphView, {
          keyword: data.person,
          kgid: 'people',
          requestBase: getKGBaseUrl(),
          max: 8,
          showEdgeText: false,
          onClick: open,
        }),
      ])
    return () => h(cards.CommonCard, { text: data.text, color: 'green' }, { default: graph })
  },
})
