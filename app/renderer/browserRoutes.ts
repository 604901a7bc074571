import type { RouteRecordRaw } from 'vue-router'

/** The faces of the browser's page program. The kind of a window says which one it shows (`windowKinds`). */
export const browserRoutes: RouteRecordRaw[] = [
  { path: '/browser', component: () => import('#web/browser/BrowserView.vue') },
  { path: '/task-manager', component: () => import('#web/browser/task-manager/TaskManger.vue') },
  { path: '/perf-report', component: () => import('#web/browser/perf-report/PerfReport.vue') },
  { path: '/load-error', component: () => import('#web/browser-views/LoadError.vue') },
  { path: '/todolist', component: () => import('#web/widgets/todo/TodoList.vue') },
  { path: '/widget-buddy', component: () => import('#web/browser/WidgetBuddy.vue') },
  { path: '/widget-pane', component: () => import('#web/widgets/WidgetPane.vue') },
  { path: '/castinfo', component: () => import('#web/screen-cast/CastInfo.vue') },
  { path: '/:page(.*)', redirect: '/load-error' },
]
