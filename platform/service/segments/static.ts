import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { filePicture } from '../../../packages/web/base/filePicture'
import { fileReply } from '../http/fileReply'
import type { Call } from '../http/call'
import { Refusal, Reply } from '../http/reply'
import { type Routes, open, portal } from '../http/routes'
import { translatorFor } from '../pages/language'
import { applicationRoutes } from './applications/index'
import { browserPage } from './browserPage/browserPage'
import { sampleBanner } from './sampleBanner'
import { sampleDownload } from './sampleDownload'
import { themeSheets } from './workbench/themes'

const pictureHeaders = { 'Content-Type': 'image/svg+xml', 'Cache-Control': 'public, max-age=86400' }

type IconNodes = Record<string, [tag: string, attributes: Record<string, string>][]>

let icons: IconNodes | undefined

/** Icons come from the icon package; it is read when the first one is asked for. */
const iconNodes = (name: string) =>
  (icons ??= createRequire(import.meta.url)('@tabler/icons/tabler-nodes-outline.json') as IconNodes)[name]

function drawing(name: string): string {
  const nodes = iconNodes(name)
  if (!nodes) throw new Refusal(404, '图片不存在', undefined, 404)
  return nodes
    .map(([tag, attributes]) => {
      const text = Object.entries(attributes).map(([key, value]) => ` ${key}="${value}"`)
      return `<${tag}${text.join('')}/>`
    })
    .join('')
}

/** The picture of an article. */
const cover = (name: string) =>
  new Reply(
    200,
    '<svg xmlns="http://www.w3.org/2000/svg" width="480" height="270" viewBox="0 0 480 270">' +
      '<path fill="#c9d5e9" d="M0 0h480v270H0z"/><circle cx="400" cy="60" r="120" fill="#dbe4f3"/>' +
      '<circle cx="70" cy="250" r="90" fill="#b7c7e1"/><g transform="translate(180 75) scale(5)" fill="none" ' +
      `stroke="#26406e" stroke-width="1.2" stroke-linecap="round" stroke-linejoin="round">${drawing(name)}</g></svg>`,
    pictureHeaders,
  )

function icon(name: string, size: number): Reply {
  const body = drawing(name)
  return new Reply(
    200,
    `<svg xmlns="http://www.w3.org/2000/svg" width="${size}" height="${size}" viewBox="0 0 24 24" fill="none" ` +
      `stroke="#f59f00" stroke-width="1.75" stroke-linecap="round" stroke-linejoin="round">${body}</svg>`,
    pictureHeaders,
  )
}

/** The picture of an account, in the client's own colours for it. */
const account = (name: string) =>
  new Reply(
    200,
    '<svg xmlns="http://www.w3.org/2000/svg" width="96" height="96" viewBox="0 0 28 28">' +
      '<path fill="#e0d8f5" d="M0 0h28v28H0z"/><g transform="translate(5 5) scale(.75)" fill="none" ' +
      `stroke="#4b3588" stroke-width="1.6" stroke-linecap="round" stroke-linejoin="round">${drawing(name)}</g></svg>`,
    pictureHeaders,
  )

const tileColours = ['4c78c4', '2b9088', '4a9560', 'c98f35', 'cf7147', 'c05a5e', '7d6cba', '66728a']

/** The picture of an application, by the name of its drawing and the number of its colour: cut out of a square. */
function tile(file: string): Reply {
  const [, name = '', colour = ''] = /^([\w-]+)-(\d)$/.exec(file) ?? []
  const lines = `<g transform="translate(4 4) scale(.667)" fill="none" stroke="#000" stroke-width="2" stroke-linecap="round" stroke-linejoin="round">${drawing(name)}</g>`
  return new Reply(
    200,
    '<svg xmlns="http://www.w3.org/2000/svg" width="48" height="48" viewBox="0 0 24 24">' +
      `<mask id="m"><path fill="#fff" d="M0 0h24v24H0z"/>${lines}</mask>` +
      `<rect width="24" height="24" rx="6" fill="#${tileColours[Number(colour)] ?? tileColours[0]}" mask="url(#m)"/></svg>`,
    pictureHeaders,
  )
}

/** Streets around a place. Another place has them elsewhere. */
function map(location: string): Reply {
  const [longitude = 0, latitude = 0] = location.split(',').map(Number)
  const shift = (degrees: number, width: number) => Math.round(Math.abs(degrees * 1000) % width)
  const [x, y] = [shift(longitude, 60), shift(latitude, 50)]
  const streets = [x, x + 70, x + 150, x + 210].map(at => `M${at} 0L${at - 20} 185`)
  const crossings = [y, y + 55, y + 120].map(at => `M0 ${at}L246 ${at + 12}`)
  const lines = `${streets.join('')}${crossings.join('')}`
  return new Reply(
    200,
    '<svg xmlns="http://www.w3.org/2000/svg" width="246" height="185" viewBox="0 0 246 185">' +
      `<path fill="#eef0ea" d="M0 0h246v185H0z"/><path fill="none" stroke="#bcd9ec" stroke-width="18" d="M0 ${150 - y}Q90 ${90 + y} 246 ${170 - y}"/>` +
      `<path fill="none" stroke="#fff" stroke-width="6" d="${lines}"/>` +
      '<path fill="#cf2a32" d="M123 93c-9-12-13-17-13-23a13 13 0 0 1 26 0c0 6-4 11-13 23z"/><circle cx="123" cy="70" r="5" fill="#fff"/></svg>',
    pictureHeaders,
  )
}

/** Pictures for a status of one's own that have another name among the client's drawings. */
const drawings: Record<string, string> = {
  crying: 'liulei',
  smart: 'jizhi',
  bye: 'baibai',
  wos: 'woshou',
  bait: 'baituo',
  guz: 'guzhang',
  hug: 'yongbaoai',
  angry: 'fanu',
  toux: 'touxiao',
  yuk: 'yukuai',
  baiy: 'baiyan',
  zzz: 'wanan',
  jingk: 'jingkong',
  yiw: 'yiwen',
  bis: 'bishi',
  kissb: 'qinqin',
  ill: 'shengbing',
  laughing_tears: 'xiaocry',
  hanb: 'hanbao',
}

/** One of the client's own pictures. */
function clientPicture(path: string): Reply {
  try {
    const picture = readFileSync(createRequire(import.meta.url).resolve(`#web/base/${path}.svg`), 'utf8')
    return new Reply(200, picture, pictureHeaders)
  } catch {
    throw new Refusal(404, '图片不存在', undefined, 404)
  }
}

function statusPicture(file: string): Reply {
  const name = /^(\w+)\.png$/.exec(file)?.[1] ?? ''
  return clientPicture(`messageText/expressions/expression_${drawings[name] ?? name}`)
}

/** Clients ask for the small form of a picture by a further ending. */
const nameOf = ({ params }: Call) => params.file?.split('.')[0] ?? ''

const routes: Routes = {
  'GET /icons/:file': open(call => icon(nameOf(call), 48)),
  /** The picture of a kind of file, by its extension. */
  'GET /kinds/:file': open(call => clientPicture(`pictures/files/${filePicture(nameOf(call))}`)),
  'GET /covers/:file': open(call => cover(nameOf(call))),
  'GET /accounts/:file': open(call => account(nameOf(call))),
  'GET /map': open(call => map(call.text('location'))),
  'GET /tiles/:file': open(call => tile(nameOf(call))),
  'GET /banners/:file': open(call => new Reply(200, sampleBanner(translatorFor(call)), pictureHeaders)),
  /** What a maker's installer would be. */
  'GET /programs/:file': open(
    () => new Reply(200, Buffer.alloc(64 * 1024, 'sample '), { 'Content-Type': 'application/octet-stream' }),
  ),
  'GET /stickers/:file': open(call => icon(nameOf(call), 120)),
  'GET /zul/sorrel-ec-static-fe/:stage/mobileStatus/:file': open(call =>
    statusPicture(call.params.file ?? ''),
  ),
  /** The company has no words of its own for what clients say. */
  'GET /languages/:file': open(
    () =>
      new Reply(200, 'langJsonpCallback({"data":{}})', { 'Content-Type': 'text/javascript; charset=utf-8' }),
  ),
  'GET /apps/file': open(sampleDownload),
  'GET /apps/browser': open(browserPage),
  ...applicationRoutes,
  ...themeSheets,
  /** Pictures that were uploaded to the portal; their ids cannot be guessed. The smaller forms are the same here. */
  'GET /files/:id': open(call => {
    const file = call.backend.files.get(call.params.id?.replace(/\.(thumb|middle)\.jpg$/, '') ?? '')
    if (!file) throw new Refusal(404, '文件不存在', undefined, 404)
    return fileReply(call.received, file.data, file.type)
  }),
}

/** The resource store: pictures and files with lasting addresses. */
export const staticFiles = portal('/static', routes)
