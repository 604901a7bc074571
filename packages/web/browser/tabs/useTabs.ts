import { computed, ref, watch } from 'vue'
import { BrowserType } from '#constant/browserKinds'
import { copyOf } from '#common/json'
import { logger } from '#common/logger'
import { askShell, bridge } from '#common/shell'
import { withoutQuery } from '#http/address'
import { quietly } from './quietly'
import { isOwnPage, newTab, type TabItem, type TabRequest } from './tabItem'

/** Below the strip, as far as the window reaches. */
export const offset = { x: 0, y: 68, width: 0, height: -68 }

/** Hears the tab's page id before the page loads. */
type BeforeLoad = (webContentsId: number) => void

/** Page ids in the order of the strip, which the shell does not know. They outlive a crash of the strip's page. */
const orderKey = 'tabOrder'
const keptOrder = () => (sessionStorage.getItem(orderKey) ?? '').split(',').map(Number)

/** The tabs of this window. Their pages are views of the shell, which shows one of them at a time. */
export function useTabs() {
  const tabItems = ref<TabItem[]>([])
  const activeIndex = ref(0)
  const activeTab = computed<TabItem | undefined>(() => tabItems.value[activeIndex.value])
  const history = ref({ canGoBack: false, canGoForward: false })

  const tabOf = (webContentsId: number) => tabItems.value.find(tab => tab.webContentsId === webContentsId)
  const indexOf = (webContentsId: number) =>
    tabItems.value.findIndex(tab => tab.webContentsId === webContentsId)

  /** A view without an address stays empty until it is given one. */
  async function createBrowserView(tab: TabItem, url?: string) {
    const { webPreferences, others } = tab.nativeArgs
    const { uuid, favicon, fixedTitle, nativeArgs, customArgs } = tab
    const request = copyOf({ uuid, url: tab.url, favicon, fixedTitle, nativeArgs, customArgs })
    const kind = isOwnPage(tab) ? BrowserType.TabNodeView : BrowserType.TabView
    return quietly(
      askShell(
        'browser.createView',
        kind,
        { ...others, webPreferences },
        { ...tab.customArgs, metaData: { fixedTitle, request }, url },
      ),
      url === undefined ? '创建空浏览器视图失败' : '创建浏览器视图失败',
    )
  }

  async function showTab(index: number, focus: true | 'kept' = true) {
    activeIndex.value = index
    const tab = activeTab.value
    if (!tab) return
    // The shell may have been too busy for its view the last time.
    tab.webContentsId ??= await createBrowserView(tab, tab.url)
    const id = tab.webContentsId
    if (!id || activeTab.value !== tab) return
    const shown = await quietly(askShell('browser.showView', id, { offset, focus }), '显示标签页视图失败')
    if (shown && activeTab.value?.webContentsId === id) history.value = shown
  }

  /** The shown tab stays shown unless the new one is. */
  async function insert(tab: TabItem, activate: boolean, index?: number) {
    const count = tabItems.value.length
    const place = Math.min(index ?? count, count)
    tabItems.value.splice(place, 0, tab)
    if (activate || !count) await showTab(place)
    else if (place <= activeIndex.value) activeIndex.value++
  }

  /** At the end without an index. One that does not become the active tab waits in the background. */
  async function addTab(request: TabRequest, activate = true, index?: number, beforeLoad?: BeforeLoad) {
    const tenantId = request.customArgs?.tenantId || (await askShell('korvane.getContext', 'tenantId'))
    const tab = newTab(request, String(tenantId ?? ''))
    logger.info({ message: '内置浏览器打开URL', extra: { url: withoutQuery(tab.url) } })

    const loadsLater = Boolean(beforeLoad || tab.customArgs.features)
    tab.webContentsId = await createBrowserView(tab, loadsLater ? undefined : tab.url)
    const hasMoved = tab.customArgs.features && (await moveToNewWindow(tab, { isWhole: true }))
    if (!hasMoved) await insert(tab, activate, index)
    if (tab.webContentsId && loadsLater) {
      beforeLoad?.(tab.webContentsId)
      await quietly(askShell('browser.loadURL', tab.webContentsId, tab.url), '打开标签页地址失败')
    }
    return tab
  }

  /** The tab's page stands in this window already. */
  async function pushTabItem(tab: TabItem) {
    const known = tab.webContentsId ? indexOf(tab.webContentsId) : -1
    if (known >= 0) tabItems.value[known] = tab
    await showTab(known >= 0 ? known : tabItems.value.push(tab) - 1)
  }

  const order = keptOrder()
  watch(
    () => tabItems.value.map(({ webContentsId }) => webContentsId).join(),
    ids => sessionStorage.setItem(orderKey, ids),
  )

  /** The strip's own page may have crashed and come back. Its tabs have stayed. */
  async function takeBackTabs() {
    const open = (await quietly(askShell('browser.getTabs'), '获取标签页失败')) ?? []
    const placeOf = ({ webContentsId }: { webContentsId: number }) => order.indexOf(webContentsId)
    const lost = open
      .filter(({ webContentsId }) => !tabOf(webContentsId))
      .toSorted((one, other) => placeOf(one) - placeOf(other))
    if (!lost.length) return
    const tabs = lost.map(({ webContentsId, title, url, request }): TabItem => {
      const tab = newTab(request, '')
      const stages: TabItem['stages'] = ['onDidFinishLoad']
      const page = { webContentsId, title: tab.fixedTitle ?? title, finalURL: url || tab.url }
      return { ...tab, ...page, isAwaited: false, stages }
    })
    const shown = lost.findIndex(({ isShown }) => isShown)
    activeIndex.value = tabItems.value.length ? activeIndex.value + tabs.length : Math.max(shown, 0)
    tabItems.value.unshift(...tabs)
  }

  /** Without its view when that has gone, or goes elsewhere. */
  async function removeTab(index: number, closeView = true) {
    const [removed] = index < 0 ? [] : tabItems.value.splice(index, 1)
    if (removed?.webContentsId && closeView) {
      void quietly(askShell('browser.closeView', removed.webContentsId), '关闭标签页视图失败')
    }
    if (!tabItems.value.length) {
      await quietly(askShell('win-close'), '关闭浏览器窗口失败')
      return
    }
    if (!removed) return
    const wasActive = activeIndex.value === index
    if (activeIndex.value > index || activeIndex.value === tabItems.value.length) activeIndex.value--
    // a page may close itself while the user writes in another window
    if (wasActive) await showTab(activeIndex.value, 'kept')
  }

  /** As the user wants it: he may have written something in the page. */
  async function closeTab(index: number) {
    const tab = tabItems.value[index]
    const id = tab?.webContentsId
    if (id && (await quietly(askShell('browser.mayCloseView', id), '关闭标签页视图失败')) === false) return
    // others may have come or gone meanwhile
    if (tab) await removeTab(tabItems.value.indexOf(tab))
  }

  /** Answers whether the tab went. */
  async function moveToNewWindow(tab: TabItem, options?: { isWhole: boolean }) {
    if (!tab.webContentsId) return false
    const moved = askShell('browser.moveTabToNewBrowserWindow', tab.webContentsId, options)
    const page = await quietly(moved, '移动标签页失败')
    if (page) bridge()?.sendTo(page, 'browser.onlyAddTabTitle', copyOf({ ...tab }))
    return Boolean(page)
  }

  return {
    tabItems,
    activeIndex,
    activeTab,
    history,
    tabOf,
    indexOf,
    addTab,
    pushTabItem,
    removeTab,
    closeTab,
    showTab,
    takeBackTabs,
    moveToNewWindow,
  }
}
export type TabStrip = ReturnType<typeof useTabs>
