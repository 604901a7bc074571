import { badRequest } from '../http/reply'
import { readForm } from '../http/form'
import { type Routes, portal } from '../http/routes'

const megabyte = 1024 * 1024

const documents = ['doc', 'docx', 'xls', 'xlsx', 'ppt', 'pptx', 'txt']
/** When the kinds of files that can be opened online last changed. */
const supportSince = Date.UTC(2024, 0, 1)

const routes: Routes = {
  'GET /rest/v1/userAuth/:member': () => ({ permission: true }),
  'GET /rest/v1/file/support': call => {
    const update = Number(call.text('ts')) < supportSince
    const lists = { previewList: [...documents, 'pdf', 'png', 'jpg', 'gif'], editList: documents }
    return { update, nextTs: supportSince, ...(update && lists) }
  },
  'GET /rest/pc/file/config': () => ({ directBucket: 'false' }),
  'GET /rest/pc/file/sizeLimit': () => ({ maxSize: 512 * megabyte }),
  'POST /rest/pc/file/upload': async call => {
    const { files } = await readForm(call.received)
    const [file] = files
    if (!file) throw badRequest('没有文件')
    const id = call.backend.files.store({ ...file, thumbnail: null }, String(call.member))
    return { id, bucketUrl: `${call.backend.url}/static/files/${id}` }
  },
}

/** Files of the portal: pictures of groups and the like. */
export const apcomFile = portal('/ombra-apcom-file', routes)

/** The document library. */
export const ecFile = portal('/sorrel-ec-file', {
  'GET /rest/v3/pc/config/librarySetting': () => ({
    whiteList: [],
    summarySupportedFileType: ['doc', 'docx', 'pdf', 'txt'],
    summaryFileSizeLimit: 20 * megabyte,
  }),
  /** Nobody sums up files here. */
  'POST /rest/v3/pc/file/summary/query': () => [],
})
