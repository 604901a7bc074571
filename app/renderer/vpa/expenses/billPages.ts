/**
 * Tells, for each type of bill, the path of its page and the service code that goes with it;
 * `openBillPage` looks the type up here and puts both into the address.
 */
interface BillPage {
  location: string
  serviceCode: string
}

const apps = 'apps/com.business.mobile.bx'
/**
 * The code must end in "list", while the path keeps the name as given: znbzbx_budgetestablish
 * leads to znbzbx_budgetestablish_m.html with the code znbzbx_budgetestablishlist.
 */
const page = (folder: string, name: string): BillPage => ({
  location: `${apps}/${folder}/${name}_m.html`,
  serviceCode: name.endsWith('list') ? name : `${name}list`,
})

/** Where the expense service shows each type of bill. */
export const billPages: Readonly<Record<string, BillPage>> = {
  znbzbx_expensebill: page('expensebill', 'znbzbx_expensebilllist'),
  znbzbx_travelexpbill: page('expensebill', 'znbzbx_travelexpbilllist'),
  znbzbx_memoapplyalter: page('memoapplyalter', 'znbzbx_memoapplyalterlist'),
  znbzbx_budgetestablish: page('budgetestablish', 'znbzbx_budgetestablish'),
  znbzbx_myproxyconsign: page('proxyconsign', 'znbzbx_myproxyconsignlist'),
  znbzbx_busistripalter: page('memoapplyalter', 'znbzbx_busistripalterlist'),
  znbzbx_memoapply: page('memoapply', 'znbzbx_memoapplylist'),
  znbzbx_busistrip: page('memoapply', 'znbzbx_busistriplist'),
  znbzbx_returnbill: page('returnbill', 'znbzbx_returnbilllist'),
  znbzbx_pubprepay: page('loanbill', 'znbzbx_pubprepaylist'),
  znbzbx_manualwithholding: page('manualwithholding', 'znbzbx_manualwithholdinglist'),
  znbzbx_loanbill: page('loanbill', 'znbzbx_loanbilllist'),
  znbzbx_refundbill: page('returnbill', 'znbzbx_refundbilllist'),
}

/** It has a page of its own, beside the others. */
export const paymentApply = 'znbzbx_paymentapply'
/**
 * Not built by `page`, which would derive another service code from this name; `openBillPage`
 * supplies the code itself.
 */
export const paymentPage = `${apps}/paymentapply/znbzbx_paymentapplybill_m.html`
