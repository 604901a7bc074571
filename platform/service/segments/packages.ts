/*
 * Hands out web front ends as zip packages of which clients keep a copy. A client asks for the
 * newest version of a package, compares and then fetches the archive from the address in the
 * answer. Files are produced afresh for each request, and the version is a hash of them, so it
 * follows the content without being maintained.
 */
import { createHash } from 'node:crypto'
import { buffer } from 'node:stream/consumers'
import type { Readable } from 'node:stream'
import { ZipFile } from 'yazl'
import type { Call } from '../http/call'
import { Refusal, Reply, json } from '../http/reply'
import { type Routes, open } from '../http/routes'
import { assistantPages, pagesFolder } from './assistant/pages'
import { pickerDocument } from './memberPicker/document'
import { secretaryDocument } from './secretaryApp/document'
import { trackerDocument } from './trackerApp/document'

/** By name, what a package holds. */
export type PackageFiles = Record<string, string | Buffer>

/** Web front ends that clients keep a copy of. */
const packages: Record<string, () => PackageFiles | undefined> = {
  copilot: assistantPages,
  'sorrel-ec-base-fe': () => ({
    'index.html': pickerDocument(),
    'config.json': JSON.stringify({ homepage: 'index.html' }),
  }),
  'sorrel-ec-link-fe': () => ({ 'index.html': secretaryDocument() }),
  'jira-app': () => ({ 'index.html': trackerDocument() }),
}

/**
 * The id comes from the request: without the check for own keys, a name such as constructor would
 * find an inherited function and call it.
 */
const filesOf = (id: string) => (Object.hasOwn(packages, id) ? packages[id]!() : undefined)

/** A changed page is a new version. */
export function versionOf(files: PackageFiles): string {
  const digest = createHash('sha256')
  // Names count as well as contents, and so does their order: the same files listed differently
  // give another version.
  for (const [name, content] of Object.entries(files)) digest.update(name).update(content)
  return digest.digest('hex').slice(0, 12)
}

export async function zipped(files: PackageFiles): Promise<Reply> {
  const archive = new ZipFile()
  for (const [name, content] of Object.entries(files)) archive.addBuffer(Buffer.from(content), name)
  // Must follow the last file; until then the output stream does not finish, and collecting it
  // below would wait forever.
  archive.end()
  const headers = { 'Content-Type': 'application/zip' }
  return new Reply(200, await buffer(archive.outputStream as Readable), headers)
}

function checkToken({ received, backend }: Call) {
  if (received.headers.mobileauth !== backend.settings.resourceAccessToken) {
    throw new Refusal(401, '没有访问资源服务的权限', undefined, 401)
  }
}

const resource = '/zeq-resource/mobile/resource'

export const packageRoutes: Routes = {
  [`GET ${resource}/get_preset`]: open(call => {
    checkToken(call)
    return json({ error_code: '0', data: [{ category: 'secretary', resourceId: 'sorrel-ec-link-fe' }] })
  }),
  [`GET ${resource}/get_newest`]: open(call => {
    checkToken(call)
    const resourceid = call.text('resourceid')
    const files = filesOf(resourceid)
    // An unknown package is reported through error_code in the body, whereas the zip route refuses
    // with 404.
    if (!files) return json({ error_code: '21', error_description: '资源不存在' })
    const id = versionOf(files)
    // The hash fills id, version and createtime alike, so createtime is no point in time.
    const data = {
      id,
      resourceid,
      version: id,
      createtime: id,
      zipdetailurl: `${call.backend.url}/ombra-apcom-file${resource}/zip/${resourceid}`,
      zipPath: resourceid === 'copilot' ? pagesFolder : resourceid,
      multiPack: false,
      resourceList: [],
      incrementalVersion: [],
    }
    return json({ error_code: '0', data })
  }),
  [`GET ${resource}/zip/:id`]: open(call => {
    // The address names no version: the archive holds the files as they are now.
    const files = filesOf(call.params.id ?? '')
    if (!files) throw new Refusal(404, '资源不存在', undefined, 404)
    return zipped(files)
  }),
}
