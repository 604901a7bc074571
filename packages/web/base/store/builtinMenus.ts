import { ServiceCode } from '#common/constants'
import { type NavMenu, type NavMenuItem, assignRoutePaths } from '#common/navMenu'

const entry = (name: string, serviceCode: string, icon: string): NavMenuItem => ({
  name,
  serviceCode,
  type: 0,
  icon,
  selectedIcon: icon,
})

/** What the navigation shows when the service does not say. */
export function builtinMenus(): NavMenu {
  const tenantMenuList = [
    entry('消息', ServiceCode.IM, 'icon-nav-im'),
    entry('应用', ServiceCode.APPLICATION, 'icon-nav-application'),
    entry('通讯录', ServiceCode.CONTACTS, 'icon-nav-contacts'),
    entry('工作台', ServiceCode.WEB_SIDE, 'icon-nav-workbench'),
    entry('日程', ServiceCode.SCHEDULE, 'icon-nav-schedule'),
    entry('文库', ServiceCode.LIBRARY, 'icon-nav-library'),
    entry('任务清单', ServiceCode.TASK, 'icon-nav-task'),
  ]
  const collection = { name: '收藏', serviceCode: ServiceCode.COLLECTION, order: 0 }
  assignRoutePaths([...tenantMenuList, collection])
  // transfers open as a dialog: no route marks their entry
  const transfers = { name: '传输列表', serviceCode: ServiceCode.TRANSFER_LIST, order: 0 }
  return { tenantMenuList, personalMenuList: [], sysMenuList: [collection, transfers].map(asSystemEntry) }
}

const systemIcons: Record<string, string> = {
  [ServiceCode.COLLECTION]: 'icon-nav-collection',
  [ServiceCode.TRANSFER_LIST]: 'icon-nav-transfer',
  [ServiceCode.SYNC_FILE]: 'icon-file-sync',
}

/** The client has icons of its own for its own pages. */
export const asSystemEntry = (item: NavMenuItem): NavMenuItem => ({
  ...item,
  isCustomSelectedIcon: true,
  icon: systemIcons[item.serviceCode] ?? item.icon,
})
