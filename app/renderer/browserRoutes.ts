import { type RouteRecordRaw } from 'vue-router'
import { notBuiltPage } from '#web/base'

/** The faces of the browser's page program. The kind of a window says which one it shows (`windowKinds`). */
export const browserRoutes: RouteRecordRaw[] = [
  { path: '/browser', component: () => import('#web/browser/BrowserView.vue') },
  { path: '/:page(.*)', component: notBuiltPage('BrowserPages', true) },
]
