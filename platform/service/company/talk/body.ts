import rally from '../samples/rally.gif?inline'
import serveCover from '../samples/serve.jpg?inline'
import serve from '../samples/serve.mp4?inline'
import type { StoredFile } from '../../im/files'
import type { Messaging } from '../../im/index'
import { paper } from '../papers'
import { members } from '../people'
import { drawChart, drawPhoto } from '../picture'
import type { Line } from './read'

interface SentFile extends Partial<StoredFile> {
  type: string
  data: Buffer
  width?: number
  height?: number
}

const bytesOf = (address: string) => Buffer.from(address.slice(address.indexOf(',') + 1), 'base64')
const sizeIn = (text: string) => text.split('x').map(Number) as [number, number]

/** How a line names what was sent: "[kind] name details". The numbers are those of the messages' contents. */
const kinds: Record<string, { contentType: number; file: (details: string, name: string) => SentFile }> = {
  图片: {
    contentType: 8,
    file: values => ({ type: 'image/png', ...drawChart(values.split(',').map(Number)) }),
  },
  照片: { contentType: 8, file: size => ({ type: 'image/png', ...drawPhoto(...sizeIn(size)) }) },
  动图: {
    contentType: 8,
    file: () => ({ type: 'image/gif', data: bytesOf(rally), width: 120, height: 80 }),
  },
  视频: {
    contentType: 10,
    file: () => ({ type: 'video/mp4', data: bytesOf(serve), thumbnail: bytesOf(serveCover) }),
  },
  文件: {
    contentType: 4,
    file: (_, name) => paper(name),
  },
}

/** What a line says: a text, or a file of one of the kinds. */
export function bodyOf(files: Messaging['files'], { content }: Line, owner: string) {
  const [, kindName = '', name = '', details = ''] = /^\[(.+?)\] (\S+) ?(.*)$/.exec(content) ?? []
  const kind = kinds[kindName]
  if (kind) {
    const { width, height, ...sent } = kind.file(details, name)
    const path = files.store({ thumbnail: null, ...sent, name }, owner)
    const file = { path, attachId: path, name, size: sent.data.length, type: name.split('.').at(-1) }
    return {
      contentType: kind.contentType,
      body: {
        content: width ? { ...file, width, height, original: 1 } : { ...file, fid: path, fileEdit: true },
      },
    }
  }
  const atuser = members.filter(member => content.includes(`@${member[1]} `)).map(member => String(member[0]))
  return { contentType: 2, body: { content, ...(atuser.length && { atuser }) } }
}
