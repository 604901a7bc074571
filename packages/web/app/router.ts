import { type RouterHistory, createRouter, createWebHashHistory } from 'vue-router'
import { updateActiveMenu } from '#common/navMenu'
import { useMainStore, useUserStore } from '#web/base'
import { addressQuery } from '#web/base/pageQuery'
import { firstPage } from './firstPage'
import { routes } from './routes'

/** The main window's pages. Only a signed-in user gets behind the login page. */
export function createPageRouter(history: RouterHistory = createWebHashHistory()) {
  const user = useUserStore()
  const main = useMainStore()
  const isSignedIn = () => !!user.userInfo.member_id
  const unknownPath = {
    path: '/:path(.*)*',
    redirect: () => ({ path: isSignedIn() ? firstPage : '/login', query: {} }),
  }
  const router = createRouter({
    history,
    routes: [...routes, unknownPath],
    stringifyQuery: addressQuery,
  })
  router.beforeEach(to => (to.path.startsWith('/main') && !isSignedIn() ? '/login' : true))
  router.afterEach((to, _from, failure) => {
    if (failure) return
    updateActiveMenu(main, to)
    // an address that was opened as it stands may have more than belongs there
    const { fullPath } = router.resolve({ path: to.path, query: to.query, hash: to.hash })
    if (fullPath !== history.location) history.replace(fullPath)
  })
  return router
}
