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

const rows = [
  ['采购订单', '12 张待收货', '3 张逾期'],
  ['销售订单', '28 张待发货', '全部按期'],
  ['库存', '1,486 种物料', '7 种低于安全库存'],
  ['应付账款', '386,200.00 元', '本周到期 2 笔'],
]
const cells = (row: string[]) => row.map(cell => `<td>${cell}</td>`).join('')
const overview = `<table>${rows.map(row => `<tr>${cells(row)}</tr>`).join('')}</table>`

const pages: Routes = {
  'GET /registerServlet': key,
  'GET /pt/home/index': open(call => page(call, 'ERP 门户', () => overview)),
}
export const erpPortal = bare('/portal', pages)
