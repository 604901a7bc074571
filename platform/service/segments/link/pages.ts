import { type Routes } from '../../http/routes'
import { groupPageRoutes } from '../groupPages/index'
import { linkWarning } from './linkWarning'

export const pageRoutes: Routes = {
  ...groupPageRoutes,
  'GET /zul-wh/setting/index.html': linkWarning,
}
