import { extname } from 'node:path'
import { type Call, isFields, listOfTexts } from '../http/call'
import { fileReply } from '../http/fileReply'
import { readForm } from '../http/form'
import { Refusal, badRequest, json } from '../http/reply'
import { type Routes, open, portal } from '../http/routes'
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

const extensionOf = (name: string) => extname(name).slice(1)
const addressOf = (call: Call, id: string) => `${call.backend.url}${storage}/rest/pc/file/download/${id}`

const storage = '/ombra-apcom-file'

const routes: Routes = {
  'GET /rest/v1/userAuth/:member': () => ({ permission: true }),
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
    const { data, type } = found(call.backend.files.get(call.params.id ?? ''))
    return fileReply(call.received, data, type)
  },
}

/** Files of the portal: pictures of groups and the like. */
export const apcomFile = portal(storage, routes, packageRoutes)

/** The document library. */
export const ecFile = portal('/sorrel-ec-file', {
  'GET /rest/v3/pc/config/librarySetting': () => ({
    whiteList: [],
    summarySupportedFileType: ['doc', 'docx', 'pdf', 'txt'],
    summaryFileSizeLimit: 20 * megabyte,
  }),
  /** A file finds its place in a conversation. */
  'POST /rest/pc/doc/bindIm': call => {
    const given = isFields(call.fields.fileInfoDTO) ? call.fields.fileInfoDTO : {}
    const fid = String(given.fileId)
    const { name, size } = found(call.backend.files.describe(fid))
    const fileExt = extensionOf(name)
    return { fid, fileName: name, fileExt, size, fileUrl: addressOf(call, fid) }
  },
  'POST /rest/pc/doc/info': call =>
    Object.fromEntries(
      listOfTexts(call.content).map(fid => {
        const fileExt = extensionOf(found(call.backend.files.describe(fid)).name)
        return [fid, [{ path: addressOf(call, fid), fileExt }]]
      }),
    ),
  /** Whoever is in a conversation may do everything with its files. */
  'GET /rest/pc/doc/batchGetPowersByFids/new': call =>
    Object.fromEntries(
      call
        .text('fids')
        .split(',')
        .map(fid => [fid, { powers: [Number(call.text('powers'))] }]),
    ),
  /** The members of another conversation get copies of their own. */
  'POST /rest/file/op/forwardFile': call => {
    const { files } = call.backend
    const copies = call.texts('fids').map(fid => {
      const { name, type, data, thumbnail } = found(files.get(fid))
      const copy = files.store({ name, type, data, thumbnail }, String(call.member))
      const fileext = extensionOf(name)
      return [fid, { fid: copy, filepath: copy, filename: name, fileext, filesize: data.length }]
    })
    return { fromFidData: Object.fromEntries(copies) }
  },
  /** Nobody sums up files here. */
  'POST /rest/v3/pc/file/summary/query': () => [],
})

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
