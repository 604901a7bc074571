import { type Call, isFields, listOfTexts } from '../../http/call'
import { Refusal } from '../../http/reply'
import type { Routes } from '../../http/routes'
import { type Entry, nameOf, splitName } from '../../library/entries'
import { roles } from '../../library/rights'
import { addressOf, entryFor, fileOf, ownerName, placeOf } from './place'

const idsIn = (call: Call, name: string) => call.text(name).split(',').filter(Boolean)

/** A file of the library, or one that was only ever sent. */
function found(call: Call, fid: string) {
  const entry = call.backend.library.entries.get(fid)
  if (entry) return { file: entryFor(call, fid, roles.download).file, name: nameOf(entry) }
  const stored = call.backend.files.describe(fid)
  if (!stored) throw new Refusal(404, '文件不存在', undefined, 404)
  return { file: fid, name: stored.name }
}

function describe(call: Call, fid: string) {
  if (call.backend.library.entries.get(fid)) return fileOf(call, entryFor(call, fid))
  const { title, fileExt } = splitName(found(call, fid).name)
  return { fid, fileName: title, fileExt }
}

/** What a member may do with a file. Whoever has one that is in no library may do everything with it. */
export function rightsOn(call: Call, fid: string) {
  const { library } = call.backend
  const entry = library.entries.get(fid)
  const role = entry ? library.roleOf(entry, String(call.member)) : roles.manage
  const creator = entry?.creator ?? String(call.member)
  return {
    fileAcl: {
      preview: role >= roles.preview,
      download: role >= roles.download,
      edit: role >= roles.change,
      auth: role >= roles.manage,
    },
    fileInfo: { creator, creator_name: ownerName(call, creator) },
  }
}

/** Folders are copied with all that is in them. */
function copyTo(call: Call, entry: Entry, target: ReturnType<typeof placeOf>): Entry {
  const { entries } = call.backend.library
  if (!entry.isFolder) return entries.addFile(target, entry.file, nameOf(entry))
  const inside = entries.children(entry.library, entry.fid)
  const folder = entries.addFolder(target, entry.title)
  for (const child of inside) copyTo(call, child, { ...target, folder: folder.fid })
  return folder
}

export const fileRoutes: Routes = {
  /** File → where it can be fetched. */
  'POST /rest/pc/doc/info': call =>
    Object.fromEntries(
      listOfTexts(call.content).map(fid => {
        const { file, name } = found(call, fid)
        return [fid, [{ path: addressOf(call, file), fileExt: splitName(name).fileExt }]]
      }),
    ),
  /** The same for an earlier version, which is what was stored then. */
  'POST /rest/pc/doc/versionInfo': call => {
    const [fid, version] = [call.text('fid'), call.text('versionId')]
    const { fileExt } = splitName(found(call, fid).name)
    if (!call.backend.files.describe(version)) throw new Refusal(404, '文件不存在', undefined, 404)
    return { [fid]: [{ path: addressOf(call, version), fileExt }] }
  },
  /** Folder → what lies in it. */
  'GET /rest/pc/doc/download/info': call =>
    Object.fromEntries(
      idsIn(call, 'bids').map(bid => {
        const { library } = placeOf(call, bid)
        const children = call.backend.library.entries.children(library, bid)
        return [bid, children.map(entry => fileOf(call, entry))]
      }),
    ),
  'GET /rest/pc/doc/detail': call =>
    Object.fromEntries(idsIn(call, 'fids').map(fid => [fid, describe(call, fid)])),
  /** Where a file lies that somebody has shared by a link: here, whatever the link. */
  'GET /rest/share/:code': ({ backend, member }) => ({
    domainUrl: backend.url,
    ytenantId: backend.people.spacesOf(member)[0]?.tenant,
  }),
  'GET /rest/pc/doc/batchGetPowersByFids/new': call =>
    Object.fromEntries(
      idsIn(call, 'fids').map(fid => {
        const { download } = rightsOn(call, fid).fileAcl
        return [fid, { powers: download ? [Number(call.text('powers'))] : [] }]
      }),
    ),

  'POST /rest/v3/file/batchTransferToLibrary': call => {
    const { files, library } = call.backend
    const { entries } = library
    const target = placeOf(call, call.text('targetBid'))
    /** A copy: what was sent stays with all who have it. */
    function keep(fid: string, givenName = '') {
      const { file, name: ownName } = found(call, fid)
      const name = givenName || ownName
      entries.addFile(target, files.store({ ...files.get(file)!, name }, target.member), name)
    }
    for (const fid of call.texts('fidList')) {
      const entry = entries.get(fid)
      if (entry) copyTo(call, entryFor(call, fid, roles.download), target)
      else keep(fid)
    }
    const sent = Array.isArray(call.fields.fileList) ? call.fields.fileList.filter(isFields) : []
    for (const { filePath, fileName } of sent) {
      keep(String(filePath).split('/').at(-1)!, String(fileName))
    }
    return {}
  },
  /** Copies for a conversation: those for a group of a space stand in its library. */
  'POST /rest/file/op/forwardFile': call => {
    const { files, library } = call.backend
    const target = placeOf(call, '0')
    const copies = call.texts('fids').map(fid => {
      const { file, name } = found(call, fid)
      const original = files.get(file)!
      const copy = files.store({ ...original, name }, target.member)
      const isShared = library.groupOf(target.library) !== undefined
      const filename = isShared ? nameOf(library.entries.addFile(target, copy, name)) : name
      const fileext = splitName(name).fileExt
      return [fid, { fid: copy, filepath: copy, filename, fileext, filesize: original.data.length }]
    })
    return { fromFidData: Object.fromEntries(copies) }
  },
}
