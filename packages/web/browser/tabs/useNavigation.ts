import { appConfig } from '#common/appConfig'
import { lang } from '#common/language'
import { askShell } from '#common/shell'
import { vuexBridge } from '#common/vuexBridge'
import { getDomainByTenantId } from '#http/domains'
import { getSsoUrl } from '#http/ssoUrl'
import { tellRefusal } from '#web/shared/openExternal'
import { quietly } from './quietly'
import type { TabStrip } from './useTabs'

const workbench = 'quendal-workbench'

/** What the buttons of the title bar do. */
export function useNavigation({ activeTab, tabItems, addTab, showTab }: TabStrip) {
  const onActive =
    (channel: 'browser.refreshView' | 'browser.goBack' | 'browser.goForward', failure: string) => () => {
      const id = activeTab.value?.webContentsId
      if (id) void quietly(askShell(channel, id), failure)
    }

  async function openSystemBrowser() {
    const tab = activeTab.value
    if (!tab) return
    const { qzId: _space, tenantId } = tab.customArgs
    const url = await getSsoUrl({ url: tab.finalURL || tab.url, tenantId })
    tellRefusal(await quietly(askShell('browser.openSystemBrowser', { url }), '使用系统浏览器打开失败'))
  }

  async function workbenchAddress() {
    const tenantId = String((await askShell('korvane.getContext', 'tenantId')) ?? '')
    const url = new URL(getDomainByTenantId(tenantId) || appConfig.dovHost)
    url.searchParams.set('from', 'PCClient')
    url.searchParams.set('locale', vuexBridge.getLanguage().alias ?? 'zh_CN')
    return getSsoUrl({ url: url.href, tenantId, useCasLogin: true })
  }

  let isOpening = false
  async function openWorkbench() {
    const open = tabItems.value.findIndex(({ uuid }) => uuid === workbench)
    if (open >= 0) return showTab(open)
    if (isOpening) return
    isOpening = true
    try {
      await addTab({
        uuid: workbench,
        url: await workbenchAddress(),
        fixedTitle: lang('工作台'),
        nativeArgs: { webPreferences: { partition: 'persist:work' } },
      })
    } finally {
      isOpening = false
    }
  }

  return {
    refresh: onActive('browser.refreshView', '刷新标签页视图失败'),
    goBack: onActive('browser.goBack', '后退失败'),
    goForward: onActive('browser.goForward', '前进失败'),
    openMainWindow: () => quietly(askShell('browser.openMainWindow'), '打开主窗口失败'),
    openTransferTask: () =>
      askShell('emit-main', {
        event: 'renderers-msg-tranlate-messages',
        data: { type: 'OPEN_TRANSFER_TASK' },
      }),
    openSystemBrowser,
    openWorkbench,
  }
}
