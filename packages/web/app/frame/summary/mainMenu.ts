import { NavSection, RoutePath, ServiceCode } from '#common/constants'
import { type NavMenuItem, menuKey } from '#common/navMenu'

const moreIcon = 'icon-navigation-more'

/** Stands for the entries that do not fit. */
export const moreEntry: NavMenuItem = {
  isMore: true,
  name: '更多',
  serviceCode: ServiceCode.MORE,
  icon: moreIcon,
  selectedIcon: moreIcon,
  routePath: `${RoutePath.COMMON_NAV}/${ServiceCode.MORE}`,
}

export const mainKey = (entry: NavMenuItem) => menuKey(entry, NavSection.MAIN)

/** The entries for so many places. When there are too many, the last place is for "more". */
export function splitMenu(entries: NavMenuItem[], places: number) {
  if (entries.length <= places) return { shown: entries, hidden: [] }
  const count = Math.max(0, places - 1)
  return {
    shown: places ? [...entries.slice(0, count), moreEntry] : [],
    hidden: entries.slice(count),
  }
}
