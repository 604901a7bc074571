/*
 * Serves the help centre's page, which needs no data requests here.
 */
import { portal } from '../../http/routes'
import { companyPage } from '../../pages/companyPage'
import page from './page.js?raw'

export const helpCentre = portal('/ombra-hc-client', {
  'GET /zul-wh/client/index.html': companyPage('帮助中心', page),
})
