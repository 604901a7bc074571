/*
 * Offers to empty the list of recently used entries or to turn it off, both after a confirmation.
 * The click handlers pass clear and turnOff on as what happens once the user agrees.
 */
import { lang } from '#common/language'
import { saveUserSettings } from '#common/storedSettings'
import { confirm, showContextMenu, useRecentUseStore, useUserStore } from '#web/base'
import { clearTenantRecentUse } from '#web/shared/recentUse'
import { reportNavUsage } from '#common/reportNavUsage'

async function clear() {
  const { tenant_id: tenantId = '' } = useUserStore().userInfo
  // Emptied before the wait, so the page does not have to wait for the stored records to go.
  useRecentUseStore().updateRecentUse({ [tenantId]: [] })
  await clearTenantRecentUse()
}

function turnOff() {
  saveUserSettings({ isDisplayRecentUse: false })
  reportNavUsage('setting_isDisplayRecentUse')
}

/** The menu of the recently used entries, below the button that was clicked. */
export function showRecentMenu({ currentTarget }: MouseEvent) {
  // Read while the click is being handled, as the browser resets currentTarget afterwards.
  const { right, bottom } = (currentTarget as Element).getBoundingClientRect()
  const ask = (message: string, success: () => void) => () => void confirm({ message, success })
  const menuTemplate = [
    {
      label: lang('清空最近使用数据'),
      click: ask(lang('确定要清空最近使用数据吗？'), () => void clear()),
    },
    {
      label: lang('关闭最近使用'),
      click: ask(lang('确定要关闭最近使用功能吗？您可在设置中重新开启。'), turnOff),
    },
  ]
  // the menu keeps 10 px away from a pointer
  showContextMenu({ pageX: right - 22, pageY: bottom + 14 }, { menuTemplate })
}
