/*
 * Loads the templates that the rows name from the local database, and returns a function that
 * words a row in the current language.
 */
import { type Ref, computed, shallowRef, watch } from 'vue'
import { logger } from '#common/logger'
import { askShell } from '#common/shell'
import type { TodoRecord } from '#http/messageCenterRecords'
import { createDBReader } from '#im/database'
import { useCommonStore } from '#web/base'
import { textsOf } from './texts'

const { manager, template } = createDBReader({ invoke: askShell })

/** Where clients before this one kept the user's order. */
export const readStoredOrder = () => manager.readCache({ keyword: 'todo_sortByTime' })

/** What the rows say, by the templates that the main page has stored. */
export function useTexts(rows: Readonly<Ref<TodoRecord[]>>) {
  const common = useCommonStore()
  const templates = shallowRef(new Map<string, unknown>())
  const asked = new Set<string>()

  async function load(ids: string[]) {
    // An id stays marked even if no template is found for it, so it is not asked for again; the
    // row then keeps its own words.
    for (const id of ids) asked.add(id)
    try {
      const found = await template.getMsgTPLsByIds({ ids })
      const texts = (found ?? []).map(({ id, template: text }) => [id, text] as const)
      templates.value = new Map([...templates.value, ...texts])
    } catch (error) {
      // After a failure the next change of the rows tries these ids again.
      for (const id of ids) asked.delete(id)
      logger.warn({ message: '读取待办模板失败', extra: { error } })
    }
  }
  watch(rows, items => {
    // Rows without a template drop out, and ten rows sharing one ask for it once.
    const missing = new Set(items.flatMap(({ templateId }) => templateId ?? []).filter(id => !asked.has(id)))
    if (missing.size) void load([...missing])
  })

  const language = computed(() => common.language.alias ?? '')
  return (item: TodoRecord) => textsOf(item, templates.value, language.value)
}
