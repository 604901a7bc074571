import { fromJson, recordsOf, textOf } from '#common/json'
import type { Backend } from '../../backend'
import type { Call } from '../../http/call'
import { portal } from '../../http/routes'
import { companyPage } from '../../pages/companyPage'
import bill from './bill.js?raw'
import { bills } from './cards'

const asked = new WeakMap<Backend, number>()

/** Reading the bills of a picture takes its time: who asks three times gets them. */
function gathered({ backend }: Call) {
  const count = (asked.get(backend) ?? 0) + 1
  asked.set(backend, count)
  return count % 3 ? {} : { exptallydataVOs: bills }
}

export const expenses = portal('/rzk-node/uniform/expInvoicefolder', { 'GET /getGatherInvoiceVOs': gathered })

/** Takes a stored picture of a bill, to be read. */
export const billReader = portal('/sorrel-fi-expsocrfile', {
  'GET /fileUploadService': call => {
    const [file] = recordsOf(fromJson(call.text('fileList')))
    const fileId = textOf(file?.fileId)
    const isKnown = Boolean(call.backend.files.get(fileId))
    return { success: isKnown, errorMsg: isKnown ? '' : '文件不存在', fileId }
  },
})

/** Where a bill is written. */
export const billPages = portal('/zavmobileupdate/resources/default/apps/com.business.mobile.bx', {
  'GET /:type/:page': companyPage('新建单据', bill),
})
