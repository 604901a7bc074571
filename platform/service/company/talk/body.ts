/*
 * Turns one written line of a conversation into the content type and body of a message. `bodyOf`
 * reads the kind in brackets and looks it up, first among the pointers, which store nothing, then
 * among the file kinds, whose bytes are drawn or decoded, stored for the owner and referred to by
 * path. A line that fits neither goes out as plain text, with the members it mentions.
 */
import rally from '../samples/rally.gif?inline'
import serveCover from '../samples/serve.jpg?inline'
import serve from '../samples/serve.mp4?inline'
import type { StoredFile } from '../../im/files'
import type { Messaging } from '../../im/index'
import { paper } from '../papers'
import { news } from '../news'
import { members } from '../people'
import { drawChart, drawPhoto } from '../picture'
import { drawVoice } from '../samples/voice'
import type { Line } from './read'

interface SentFile extends Partial<StoredFile> {
  type: string
  data: Buffer
  width?: number
  height?: number
  duration?: number
}

/**
 * The inlined samples are data URLs; the base64 part begins after the first comma.
 */
const bytesOf = (address: string) => Buffer.from(address.slice(address.indexOf(',') + 1), 'base64')
/**
 * "640x480" gives [640, 480].
 */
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
  语音: { contentType: 64, file: () => ({ type: 'audio/wav', data: drawVoice(), duration: 3 }) },
}

/**
 * The card travels as a JSON string in `extend`, while `content` beside it holds just the title.
 * `fields` are spread last, so one called `title` would win.
 */
const card = (extend_type: string, title: string, fields: object) => ({
  contentType: 2,
  body: { content: title, extend: JSON.stringify({ extend_type, title, ...fields }) },
})

/** What is no file: a place, somebody's name card, an article of the morning paper. */
const pointers: Record<string, (name: string, url: string) => { contentType: number; body: object }> = {
  位置: address => ({
    contentType: 128,
    body: { content: { address, longitude: 116.397, latitude: 39.908 } },
  }),
  名片: name =>
    card('cardMessage', name, {
      from_id: String(members.find(member => member[1] === name)?.[0]),
      content: name,
    }),
  链接: (title, url) => {
    // The title must equal that of an article in `news`, otherwise the destructuring throws.
    const { code, digest } = news.find(article => article.title === title)!
    const [webUrl, icon] = [`${url}/static/apps/${code}`, `${url}/static/icons/link.svg`]
    return card('urlMessage', title, { content: digest, webUrl, icon })
  },
}

/** What a line says: a text, or something of one of the kinds. `url` is the service's own. */
export function bodyOf(files: Messaging['files'], { content }: Line, owner: string, url: string) {
  // "[图片] sales.png 3,5,8" gives the kind 图片, the name "sales.png" and the details "3,5,8". The
  // name ends at the first space, so it can't contain one. Without a match all three are empty and
  // the line is treated as text.
  const [, kindName = '', name = '', details = ''] = /^\[(.+?)\] (\S+) ?(.*)$/.exec(content) ?? []
  if (pointers[kindName]) return pointers[kindName](name, url)
  const kind = kinds[kindName]
  if (kind) {
    // Measures are taken out here because they belong in the message, not in the stored file.
    const { width, height, duration, ...sent } = kind.file(details, name)
    const path = files.store({ thumbnail: null, ...sent, name }, owner)
    const file = { path, attachId: path, name, size: sent.data.length, type: name.split('.').at(-1) }
    const picture = width && { width, height, original: 1 }
    // A width makes it a picture, a duration a sound; whatever has neither, the video included, is
    // described by `fid`.
    const about = picture || (duration ? { duration } : { fid: path, fileEdit: true })
    return { contentType: kind.contentType, body: { content: { ...file, ...about } } }
  }
  const atuser = members.filter(member => content.includes(`@${member[1]} `)).map(member => String(member[0]))
  // With no mentions the spread gets 0, which adds nothing, so `atuser` is absent rather than an
  // empty list.
  return { contentType: 2, body: { content, ...(atuser.length && { atuser }) } }
}
