/*
 * Stores uploaded files and gives them out again by the id that the upload returned. Both routes
 * go by parts and fields: the upload by the order of its files, the download by the media type
 * asked for.
 */
import { fileReply } from '../../http/fileReply'
import { badRequest, Refusal } from '../../http/reply'
import { readForm } from '../../http/form'
import type { Routes } from '../../http/routes'
import { readerOf } from './guard'

export const fileRoutes: Routes = {
  /** For a picture the second part is its thumbnail; a third one, compressed, is not kept. */
  'POST /upload': async call => {
    const owner = readerOf(call)
    const { fields, files } = await readForm(call.received)
    const [file, thumbnail] = files
    if (!file) throw badRequest('没有文件')
    // An empty name or type falls through to the next source, and in the end to the file's own
    // name or to plain binary.
    const attachId = call.backend.files.store(
      {
        name: fields.name || call.text('name') || file.name,
        type: call.text('type') || file.type || 'application/octet-stream',
        data: file.data,
        thumbnail: thumbnail?.data ?? null,
      },
      owner,
    )
    return { attachId }
  },

  'GET /download': call => {
    const file = call.backend.files.get(call.text('attachId'))
    if (!file) throw new Refusal(404, '文件不存在', undefined, 404)
    // Without a stored thumbnail the full file is sent, with its own type instead of JPEG.
    const thumbnail = call.text('mediaType') === '2' ? file.thumbnail : null
    // The name is percent-encoded because headers cannot carry it otherwise: 图.png becomes
    // %E5%9B%BE.png.
    return fileReply(call.received, thumbnail ?? file.data, thumbnail ? 'image/jpeg' : file.type, {
      'Content-Disposition': `attachment; filename*=UTF-8''${encodeURIComponent(file.name)}`,
    })
  },
}
