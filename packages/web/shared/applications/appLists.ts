import { defineStore } from 'pinia'
import { computed, shallowRef } from 'vue'
import { $eventbus } from '#common/eventbus'
import { logger } from '#common/logger'
import { newestRequest } from '#common/newestRequest'
import { vuexBridge } from '#common/vuexBridge'
import { type ServiceError, isError } from '#http'
import { getAllApplications, getCommonServices } from '#http/callbacks/applications'
import { AppCache, type ListedApp, type ListedCategory } from './appCache'
import { filterUnsupportedApps, normalizeAppList, withAllCategory } from './appList'
import { keepAppLists, readAppLists } from './storedApps'

const owner = () => {
  const { qz_id: space, member_id: member } = vuexBridge.getLogonUser() ?? {}
  return `${space} ${member}`
}
/** The service names categories in the user's language. */
const place = () => `${owner()} ${vuexBridge.getLanguage().alias}`
const token = () => vuexBridge.getLogonUser()?.token

/**
 * The applications of the user's space: at first as the local database has them from the last time, then as the service
 * sends them.
 */
export const useAppLists = defineStore('applications', () => {
  const offered = shallowRef<ListedCategory[]>([])
  const common = shallowRef<ListedApp[]>([])
  /** Which of them the service itself has sent. */
  let isSent = { offered: false, common: false }
  let shownFor = owner()

  /** Nothing of another space stays. */
  function enter() {
    if (shownFor === owner()) return
    shownFor = owner()
    isSent = { offered: false, common: false }
    offered.value = common.value = []
  }

  function show(lists: { offered?: ListedCategory[]; common?: ListedApp[] } = {}) {
    const shown = { offered: offered.value, common: common.value, ...lists }
    AppCache.clearCache()
    for (const { sub } of shown.offered) normalizeAppList(sub)
    normalizeAppList(shown.common)
    // new lists, so that names in another language reach the screen
    offered.value = [...shown.offered]
    common.value = [...shown.common]
    $eventbus.$emit('updateRecentUse')
  }

  const reading = newestRequest(owner)

  /** Shows what the service sent the last time, wherever it has not answered by then. */
  async function showStored() {
    enter()
    const isWanted = reading.begin()
    const stored = await readAppLists()
    if (!stored || !isWanted()) return
    show({
      ...(!isSent.offered && { offered: stored.categories }),
      ...(!isSent.common && { common: stored.common }),
    })
  }

  const keep = () =>
    void keepAppLists(offered.value, isSent.common ? common.value : undefined).catch((error: unknown) =>
      logger.error({ message: '保存全部应用数据失败', extra: { error } }),
    )

  const askingCommon = newestRequest(owner)

  /** Done when the service has sent the common applications. What it sends for a space that was left is dropped. */
  async function loadCommon(): Promise<true | ServiceError> {
    enter()
    const isWanted = askingCommon.begin()
    const reply = await getCommonServices({ token: token() })
    if (isError(reply)) {
      logger.error({ message: '获取常用应用列表失败', extra: { error: reply } })
      return reply
    }
    if (!isWanted()) return true
    logger.info({ message: '获取常用应用列表成功' })
    isSent.common = true
    show({ common: reply })
    if (offered.value.length) keep()
    return true
  }

  const askingAll = newestRequest(place)
  let running: { place: string; end: ReturnType<typeof askForAll> } | undefined

  async function askForAll(): Promise<true | ServiceError> {
    const isWanted = askingAll.begin()
    const categories = await getAllApplications({ token: token(), auth: 1 })
    if (isError(categories)) {
      logger.error({ message: '获取全部应用数据失败', extra: { error: categories } })
      return categories
    }
    if (!isWanted()) return true
    logger.info({ message: '获取全部应用数据成功' })
    isSent.offered = true
    show({ offered: categories })
    keep()
    return true
  }

  /** The same for all applications. The navigation and the centre may ask at once: they share one request. */
  function loadAll(): ReturnType<typeof askForAll> {
    enter()
    if (running?.place === place()) return running.end
    const end = askForAll().finally(() => {
      if (running?.end === end) running = undefined
    })
    running = { place: place(), end }
    return end
  }

  return {
    /** In the user's order. */
    commonApps: computed(() => filterUnsupportedApps(common.value)),
    /** An empty list says that there are none, where this is true. */
    isCommonKnown: computed(() => common.value.length > 0 || isSent.common),
    /** All applications come first, then each category with its own. */
    categories: computed(() => (offered.value.length ? withAllCategory(offered.value) : [])),
    show,
    showStored,
    loadCommon,
    loadAll,
  }
})
