/*
 * Keeps track of the one page that a big screen can show and sends it there on demand. A new entry
 * sets page to what its report offers, choose moves it to a clicked node, and show sends an order
 * with the node, its table's type and the question.
 */
import { type Ref, shallowRef, watch } from 'vue'
import type { Fields } from '#common/json'
import { Toast } from '#web/base/components/toast/toast'
import { logger } from '../log'
import { pageText } from '../pageText'
import type { GraphDefinition } from './definitions'
import type { GraphResultEntry } from './results'
import { type ScreenPage, screenOf, screenPageOf } from './screen'
import type { GraphNode } from './service'

interface Shown {
  entry: Ref<GraphResultEntry | undefined>
  definition: Ref<GraphDefinition | undefined>
  query: () => string
  send: (order: Fields) => Promise<unknown>
}

/** Reports can be shown on the company's big screen: the whole at first, then what was clicked. */
export function useBigScreen({ entry, definition, query, send }: Shown) {
  const page = shallowRef<ScreenPage>()
  const ofReport = () => entry.value && screenOf(entry.value, definition.value)
  // Only a new entry resets the page, not a new definition alone, so the definition must be in
  // place when this runs.
  watch(entry, () => void (page.value = ofReport()))

  return {
    page,
    choose(node: GraphNode) {
      // Clicks count only while the report itself has a page; a clicked node without one clears
      // the choice.
      if (ofReport()) page.value = screenPageOf(node, definition.value)
    },
    async show({ node: { id, name, tableId }, address }: ScreenPage) {
      const type = definition.value?.nodes[tableId]?.type
      const order = { nodeId: id, name, tableId, type, appId: entry.value?.appId, query: query(), address }
      try {
        await send(order)
        Toast({ message: pageText('发送成功'), position: 'middle' })
      } catch (error) {
        logger.warn('大屏打开失败', { error })
        Toast({ message: pageText('发送失败'), position: 'middle' })
      }
    },
  }
}
