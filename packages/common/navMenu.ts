import { isTenantAssistant } from './ids'
import { logger } from './logger'
import { NavSection, RoutePath, ServiceCode } from './constants'

/** An entry of the navigation: an application, an assistant or a page of the client. */
export interface NavMenuItem {
  /** What the entry is, and what a click does. */
  serviceCode: string
  name: string
  /** An icon class or the address of a picture; `selectedIcon` while the entry is active. */
  icon?: string
  selectedIcon?: string
  /** A picture in place of the name, in the wide bar. */
  labelIcon?: string
  selectedLabelIcon?: string
  /** What the page of assistants shows for this entry. */
  link?: string
  id?: string
  type?: number | string
  order?: number
  /** Found in a route's path, it marks the entry as active. */
  routePath?: string
  isCustomSelectedIcon?: boolean
  isMore?: boolean
  isSelected?: boolean
}

export interface NavMenu {
  tenantMenuList: NavMenuItem[]
  personalMenuList: NavMenuItem[]
  sysMenuList: NavMenuItem[]
}

type Section = (typeof NavSection)[keyof typeof NavSection] | ''

/** The entry that stands for the page on show; empty texts when none does. */
export interface ActiveMenuState {
  section: Section
  key: string
  serviceCode: string
}

/** The entries that the navigation shows, by the place where they stand. */
export interface MenuRegistry {
  navOutList: NavMenuItem[]
  /** Behind "more". */
  navHiddenList: NavMenuItem[]
  recentList: NavMenuItem[]
  settingList: NavMenuItem[]
}

/** As much of a route as the navigation reads. */
export interface MenuRoute {
  path: string
  query: Record<string, unknown>
}

const routePaths: Record<string, string> = {
  [ServiceCode.IM]: '/main/im',
  [ServiceCode.AI_AGENT]: RoutePath.AI_AGENT,
  [ServiceCode.APPLICATION]: '/main/application',
  [ServiceCode.CONTACTS]: '/main/contacts',
  [ServiceCode.LIBRARY]: '/main/library',
  [ServiceCode.WEB_SIDE]: '/main/webSide',
  [ServiceCode.SCHEDULE]: '/main/schedule',
  [ServiceCode.TASK]: '/main/custom',
  [ServiceCode.WORK_CIRCLE]: '/main/workCircle',
  [ServiceCode.COLLECTION]: '/main/collection',
  [ServiceCode.SETTING]: '/main/setting',
  [ServiceCode.SYNC_FILE]: '/main/cloudSync',
}

function routePathOf(serviceCode = '') {
  if (!serviceCode) logger.error({ message: 'serviceCode is null' })
  if (Object.hasOwn(routePaths, serviceCode)) return routePaths[serviceCode]
  return isTenantAssistant(serviceCode) ? RoutePath.AI_AGENT : RoutePath.COMMON_NAV
}

/** The service of the page on show. Applications share one page, where the route says which of them it is. */
export const serviceOf = ({ path, query }: MenuRoute): string | undefined =>
  query.serviceCode
    ? String(query.serviceCode)
    : Object.keys(routePaths).find(code => path.startsWith(routePaths[code]!))

/** Tells every entry which page it stands for. */
export function assignRoutePaths(entries: NavMenuItem[]): void {
  for (const entry of entries) entry.routePath = routePathOf(String(entry.serviceCode ?? ''))
}

/** Tells the entries of a section apart. Recently used ones may share a service. */
export function menuKey(entry: Partial<NavMenuItem> | undefined, section: string): string {
  if (!entry) return ''
  const { type = '', serviceCode = '', id = '' } = entry
  return (section === NavSection.RECENT ? [section, type, serviceCode, id] : [section, serviceCode]).join(':')
}

/** Applications share one page; only the route's `serviceCode` says which of them is shown. */
export function matchMenuRoute(
  { serviceCode, routeReg }: { serviceCode?: string; routeReg?: string | RegExp; section?: string },
  { path, query }: MenuRoute,
): boolean {
  if (!routeReg || !new RegExp(routeReg).test(path)) return false
  return !query.serviceCode || String(query.serviceCode) === String(serviceCode)
}

const noEntry: ActiveMenuState = { section: '', key: '', serviceCode: '' }

/** A selection that still fits stays; else the first entry that fits, from the navigation down. */
export function resolveActiveMenu(
  route: MenuRoute,
  registry: Partial<MenuRegistry> = {},
  current: Partial<ActiveMenuState> = {},
): ActiveMenuState {
  const { navOutList = [], navHiddenList = [], recentList = [], settingList = [] } = registry
  const sections = {
    main: [...navHiddenList, ...navOutList.filter(entry => entry.serviceCode !== ServiceCode.MORE)],
    recent: recentList,
    setting: settingList,
  }
  const find = (section: keyof typeof sections, key?: string) => {
    const found = sections[section].find(
      entry =>
        (key === undefined || menuKey(entry, section) === key) &&
        matchMenuRoute({ serviceCode: entry.serviceCode, routeReg: entry.routePath }, route),
    )
    return found && { section, key: menuKey(found, section), serviceCode: found.serviceCode }
  }
  const kept = current.section && current.key ? find(current.section, current.key) : undefined
  return kept ?? find('main') ?? find('recent') ?? find('setting') ?? noEntry
}

interface MenuStore {
  menuRegistry: MenuRegistry
  activeMenuState: ActiveMenuState
  update_activeMenuState: (state: Partial<ActiveMenuState>) => void
}

/** Marks the entry that stands for the route. */
export const updateActiveMenu = (store: MenuStore, route: MenuRoute): void =>
  store.update_activeMenuState(resolveActiveMenu(route, store.menuRegistry, store.activeMenuState))
