/*
 * Uploads a picture of a bill in two steps: `store` puts the file into the file service, and
 * `uploadBill` then asks the expense service to read it, naming the stored file by its id. Both
 * requests take host and token from `initParam`. The second reply brings only an id, kept as
 * `uploadData`.
 */
import { fieldsOf, numberIn, textOf } from '#common/json'
import { initParam } from '../container/initParam'
import { ask } from '../http'
import { setData } from '../util/values'

/**
 * A function, so that each request takes the token as it is at that moment.
 */
const signed = () => ({ vlt_access_token: initParam.vltAccessToken })
const newId = () => crypto.randomUUID().replaceAll('-', '')

interface StoredFile {
  fileId: string
  size: number
  name: string
}

async function store(file: File): Promise<StoredFile> {
  const { juvHost } = initParam
  const form = new FormData()
  form.append('businessType', 'ZNBZ')
  form.append('businessId', newId())
  form.append('file', file)
  const reply = fieldsOf(
    await ask({
      url: `${juvHost}/ombra-apcom-file/rest/pc/file/upload`,
      method: 'POST',
      headers: signed(),
      body: form,
    }),
  )
  // The fields are read from `data` if the reply has it, otherwise from the reply itself.
  const { id, fileSize } = fieldsOf(reply.data ?? reply)
  // Without an id there is nothing to refer to, so the reading is not even asked for.
  if (!id) throw new Error('no file was stored')
  return { fileId: textOf(id), size: numberIn(fileSize) ?? file.size, name: file.name }
}

const callbackSuffix = '/callback/invoiceupload'

/** How the expense service files a bill that it is to read. */
const purpose = () => ({
  serviceCode: null,
  sessionid: 'preview',
  formSystem: 'Korvane',
  isMobile: true,
  isOcr: true,
  cuserid: '',
  userCode: '',
  pk_corp: '',
  dataSource: 'design',
  attachmentAss: newId(),
  isrepair: 0,
  ocrbusitype: 0,
  ocrtype: 0,
  callbackSuffix,
  busiParam: {
    attachmentAss: 'F36C7B64E23A732F795559EF4DCDAC52',
    callbackSuffix,
    isOcr: true,
    vlt_access_token: initParam.vltAccessToken,
    nodepath: '',
    sysCode: 'webrq',
  },
})

/**
 * Stores the picture of a bill and has it read. What is read comes later, by the id that is kept here. Tells why the
 * service wants no such picture.
 */
export async function uploadBill(file: File): Promise<string | undefined> {
  const stored = await store(file)
  const { juvHost, vltAccessToken, tenantid } = initParam
  const query = new URLSearchParams({
    vlt_access_token: vltAccessToken,
    tenantId: tenantid,
    billType: 'znbzbx_tallydata',
    pubParam: JSON.stringify(purpose()),
    fileList: JSON.stringify([stored]),
  })
  const url = `${juvHost}/sorrel-fi-expsocrfile/fileUploadService?${query}`
  const reply = fieldsOf(await ask({ url, headers: signed() }))
  const { success, errorMsg, fileId } = fieldsOf(reply.data)
  // A message counts as a refusal even beside success. The earlier `uploadData` then stays
  // untouched.
  if (success !== true || errorMsg) return textOf(errorMsg)
  setData('uploadData', textOf(fileId))
  return undefined
}
