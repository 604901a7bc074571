import { badRequest } from '../http/reply'
import { readForm } from '../http/form'
import { type Routes, portal } from '../http/routes'

const megabyte = 1024 * 1024

const routes: Routes = {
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
