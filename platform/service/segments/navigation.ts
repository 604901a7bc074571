/*
 * Serves the navigation bar of the portal and stores the part of it that members arrange
 * themselves. The company's and the system's entries are fixed lists, while the personal ones are
 * built on each request from the member's navigation records. A record holds just a service code;
 * name and icon are looked up among the applications when the menu is read. Changes are made by
 * removing and adding records.
 */
import { applications } from '../company/applications'
import { type Call, isFields } from '../http/call'
import type { Routes } from '../http/routes'
import { translatorFor } from '../pages/language'

/**
 * One icon serves both states, and order counts within the entry's own group.
 */
const entry = (serviceCode: string, name: string, order: number, icon: string) => ({
  serviceCode,
  name,
  order,
  type: 'service',
  icon,
  selectedIcon: icon,
})

const tenant = [
  entry('-2', '消息', 1, 'icon-nav-im'),
  entry('XTTONGXUNLU0000000', '通讯录', 2, 'icon-nav-contacts'),
  entry('XTRICHENG000000000', '日程', 3, 'icon-nav-schedule'),
  entry('xt_xwk_pc', '文库', 4, 'icon-nav-library'),
  entry('-1', '应用', 5, 'icon-nav-application'),
  entry('-3', '工作台', 6, 'icon-nav-workbench'),
  entry('-9', '智能体', 7, 'icon-bot'),
  entry('XTRENWU00000000000', '任务清单', 8, 'icon-nav-task'),
  entry('XTGONGZUOQUAN001', '工作圈', 9, 'icon-nav-work-circle'),
]
const sys = [
  entry('-4', '收藏', 1, 'icon-nav-collection'),
  entry('-6', '传输列表', 2, 'icon-nav-transfer'),
  entry('-10', '云同步', 3, 'icon-file-sync'),
]

/** The applications that the member has put into his navigation, by their names in his language. */
function personalOf(call: Call) {
  const { backend, member } = call
  const t = translatorFor(call)
  const all = new Map(
    applications(backend.url).map(application => [application.serviceCode as string, application]),
  )
  // A code that no longer belongs to an application is skipped but keeps its place in the count:
  // if the second of three is gone, the others have order 1 and 3.
  return backend.records.list(member, 'navigation').flatMap(({ serviceCode }, index) => {
    const found = all.get(serviceCode)
    if (!found) return []
    return [entry(serviceCode, t(found.serviceName), index + 1, found.serviceIcon)]
  })
}

const add = ({ backend, member }: Call, serviceCode: string) =>
  void backend.records.add(member, 'navigation', { serviceCode })

/**
 * Deletes by record id, so every record whose code passes the test goes, not just the first.
 */
function remove({ backend, member }: Call, isGone: (serviceCode: string) => boolean) {
  for (const { id, serviceCode } of backend.records.list(member, 'navigation')) {
    if (isGone(serviceCode)) backend.records.remove(member, 'navigation', id)
  }
}

const menubar = '/navbar/pc/api/v3/pc/menubar'

export const navigationRoutes: Routes = {
  [`GET ${menubar}/menuitems`]: call => ({ tenant, personal: personalOf(call), sys }),
  [`POST ${menubar}/personal/menuitem`]: call => {
    const added = call.text('serviceCode')
    // Clearing the code first keeps a single record when an application is added a second time.
    remove(call, code => code === added)
    add(call, added)
    return {}
  },
  [`POST ${menubar}/delete/personal/menuitem`]: call => {
    const removed = call.text('serviceCode')
    remove(call, code => code === removed)
    return {}
  },
  [`POST ${menubar}/personal/menuitems`]: call => {
    const items = Array.isArray(call.content) ? call.content.filter(isFields) : []
    // The list sent replaces the whole personal group, so everything goes before the new codes are
    // added in the order received. An empty list leaves the group empty.
    remove(call, () => true)
    for (const { serviceCode } of items) if (typeof serviceCode === 'string') add(call, serviceCode)
    return {}
  },
}
