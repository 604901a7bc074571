import { shallowRef } from 'vue'
import { logger } from '#common/logger'
import type * as lists from './tabs'

/** The lists of the other tabs, once they are loaded: a start shows all conversations. */
export const tabLists = shallowRef<typeof lists>()

let loading: Promise<void> | undefined

async function load() {
  try {
    tabLists.value = await import('./tabs')
  } catch (error) {
    loading = undefined
    logger.error({ message: '加载会话分组页面失败', extra: { error } })
  }
}

export const loadTabLists = () => (loading ??= load())
