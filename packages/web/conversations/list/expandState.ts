import { ref } from 'vue'
import { logger } from '#common/logger'
import { DBManager } from '#im/database'

/** What was read folds away in these lists, each under its own key. */
export type ExpandKey = 'at_expand' | 'follow_expand' | 'urgent_expand'

const logFailure = (error: unknown) => logger.warn({ message: '列表展开状态读写失败', extra: { error } })

/** Whether a section of a list is unfolded: as the user left it the last time. */
export function useExpandState(key: ExpandKey) {
  const isExpanded = ref(true)

  DBManager.manager
    .readCache({ keyword: key })
    .then(stored => void (isExpanded.value = stored !== '1'))
    .catch(logFailure)

  function expandAction() {
    isExpanded.value = !isExpanded.value
    const value = isExpanded.value ? '0' : '1'
    DBManager.manager.saveCache({ keyword: key, value }).catch(logFailure)
  }

  return { isExpanded, expandAction }
}
