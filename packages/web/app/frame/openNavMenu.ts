import { type MenuEntry } from '#common/pageActions'
import { type NavMenuItem, assignRoutePaths } from '#common/navMenu'
import { type Router } from 'vue-router'
import { firstPage } from '../routes'

/** Shows the page that a navigation entry stands for. */
export const openNavMenu = (router: Router) => async (entry: MenuEntry) => {
  const item: NavMenuItem = { ...entry }
  assignRoutePaths([item])
  await router.push(item.routePath === '/main/im' ? firstPage : (item.routePath ?? firstPage))
}
