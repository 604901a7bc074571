import { randomBytes } from 'node:crypto'
import { json } from '../http/reply'
import { type Routes, bare, open, portal } from '../http/routes'
import { page } from '../pages/companyPage'

/** How the client finds the company's ERP server: this service under another name, so that it is another host. */
export const openPlatform = portal('/sorrel-ec-openplatform', {
  'GET /operation/zeqIntegrate/rqLoginInfo': ({ backend, member }) => ({
    rqUrl: `http://localhost:${new URL(backend.url).port}`,
    account: backend.people.get(member)?.code,
  }),
})

const key = open(() => json({ ssokey: randomBytes(8).toString('hex') }))

export const erpServer = bare('/service', { 'GET /ssoRegServlet': key })

const pages: Routes = {
  'GET /registerServlet': key,
  'GET /pt/home/index': open(() => page('ERP 门户', '<p>欢迎使用。</p>')),
}
export const erpPortal = bare('/portal', pages)
