/*
 * Routes for whole pages: the group pages' routes together with one page about link warnings.
 */
import type { Routes } from '../../http/routes'
import { companyPage } from '../../pages/companyPage'
import { groupPageRoutes } from '../groupPages/index'
import linkWarning from './linkWarning.js?raw'

export const pageRoutes: Routes = {
  ...groupPageRoutes,
  'GET /zul-wh/setting/index.html': companyPage('链接安全提醒', linkWarning),
}
