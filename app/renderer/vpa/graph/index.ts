import { createApp, defineAsyncComponent, h, shallowReactive } from 'vue'
import type { GraphInputs } from './inputs'

/** What pages of the service and downloaded cards take from the client to show a graph. */
const KnowledgeGraphView = defineAsyncComponent(() => import('./KnowledgeGraphView.vue'))
export default KnowledgeGraphView
export { getKGBaseUrl } from './service'

/** For a page that is written without the client's framework. What changes later goes to `update`. */
export function showGraph(place: Element | string, inputs: GraphInputs) {
  const given = shallowReactive({ ...inputs })
  const app = createApp({ render: () => h(KnowledgeGraphView, given) })
  app.mount(place)
  return { update: (changes: GraphInputs) => void Object.assign(given, changes), end: () => app.unmount() }
}
