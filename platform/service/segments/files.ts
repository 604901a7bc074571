import { fileReply } from '../http/fileReply'
import { readForm } from '../http/form'
import { Refusal, badRequest, json } from '../http/reply'
import { type Routes, open, portal } from '../http/routes'
import { rightsOn } from './library/files'
import { packageRoutes } from './packages'

const megabyte = 1024 * 1024

const documents = ['doc', 'docx', 'xls', 'xlsx', 'ppt', 'pptx', 'txt']
/** When the kinds of files that can be opened online last changed. */
const supportSince = Date.UTC(2024, 0, 1)

const mostParts = 200

function found<File>(file: File | undefined): File {
  if (!file) throw new Refusal(404, '文件不存在', undefined, 404)
  return file
}

const storage = '/ombra-apcom-file'

const routes: Routes = {
  'GET /rest/v1/userAuth/:member': () => ({ permission: true }),
  /** What the member may do with one file, and where he does it. */
  'GET /rest/v1/userAuth/file/': call => rightsOn(call, call.text('fid')),
  'GET /rest/v1/edit/url/': call => ({
    ...rightsOn(call, call.text('fid')),
    editUrl: `${call.backend.url}/sorrel-ec-file/zul-wh/file/index.html#/fileEdit/p/${call.text('fid')}`,
  }),
  'GET /rest/v1/file/support': call => {
    const update = Number(call.text('ts')) < supportSince
    const lists = { previewList: [...documents, 'pdf', 'png', 'jpg', 'gif'], editList: documents }
    return { update, nextTs: supportSince, ...(update && lists) }
  },
  'GET /rest/pc/file/config': () => ({ directBucket: 'true' }),
  'GET /rest/pc/file/sizeLimit': () => ({ maxSize: 512 * megabyte }),
  'POST /rest/pc/file/upload': async call => {
    const { files } = await readForm(call.received)
    const [file] = files
    if (!file) throw badRequest('没有文件')
    const id = call.backend.files.store({ ...file, thumbnail: null }, String(call.member))
    const bucketUrl = `${call.backend.url}/static/files/${id}`
    return { id, bucketUrl, fileKey: id, fileSize: file.data.length }
  },

  /** A larger file is sent in parts. What the client needs for that travels as a text. */
  'POST /rest/pc/file/createFileUploadTask': call => {
    const { uploads, url } = call.backend
    const parts = Number(call.text('chunks')) || 0
    if (parts > mostParts) throw new Refusal(413, '文件过大')
    const name = call.text('fileName')
    const cacheId = uploads.begin({ owner: String(call.member), name, parts: parts || 1 })
    const addresses = Array.from({ length: parts || 1 }, (_, at) => uploads.addressOf(url, cacheId, at + 1))
    const ways = parts ? { uploadId: cacheId, chunks: addresses } : addresses[0]
    return json({ code: 200, data: { cacheId, ciphertext: JSON.stringify(ways) } })
  },
  'GET /rest/pc/file/:cacheId/:uploadId/:part/queryMultipartUrl': call => {
    const { cacheId = '', part } = call.params
    return {
      ciphertext: JSON.stringify(call.backend.uploads.addressOf(call.backend.url, cacheId, Number(part))),
    }
  },
  'GET /rest/pc/file/:cacheId/:uploadId/mergeMultipartFile': call => {
    if (!call.backend.uploads.isWhole(call.params.cacheId ?? '')) throw new Refusal(409, '文件分片不完整')
    return {}
  },
  'POST /rest/pc/file/saveFileUploadBusiness': call => {
    const stored = call.backend.uploads.store(call.text('cacheId'), String(call.member))
    if (!stored) throw new Refusal(409, '文件分片不完整')
    const { id, name, size } = stored
    return [{ id, name, fileName: name, fileKey: id, fileSize: size }]
  },
  'GET /rest/pc/file/download/:id': call => {
    const { files } = call.backend
    const { id, data, type } = found(files.get(call.params.id ?? ''))
    return fileReply(call.received, data, type, { ETag: `"${id}-${files.describe(id)?.ts}"` })
  },
}

/** Files of the portal: pictures of groups and the like. */
export const apcomFile = portal(storage, routes, packageRoutes)

/** Takes the parts of files; who has an address may use it. */
export const bucket = portal('/storage', {
  'PUT /:upload/:part': open(call => {
    const { upload = '', part } = call.params
    const isTaken = call.backend.uploads.take(
      upload,
      Number(part),
      call.received.body,
      Number(call.text('Expires')),
    )
    if (!isTaken) throw new Refusal(403, '上传地址已失效', undefined, 403)
    return {}
  }),
})
