import { randomBytes } from 'node:crypto'
import { Reply, json } from '../http/reply'
import { type Routes, bare, open, portal } from '../http/routes'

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
  'GET /pt/home/index': open(() => new Reply(302, '', { Location: '/static/apps/erp-portal' })),
}
export const erpPortal = bare('/portal', pages)
