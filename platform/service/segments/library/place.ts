import type { Call } from '../../http/call'
import { Refusal } from '../../http/reply'
import { type Entry, type Place, nameOf } from '../../library/entries'

export const refused = () => new Refusal(403, '您无权限访问此文件。')

/** The library that a request means: a group's, for its members alone, or the member's own. */
function libraryOf(call: Call): string {
  const { library, messenger } = call.backend
  const own = `member-${call.member}`
  const names = ['groupId', 'targetGroupId', 'fromId', 'projectId', 'yorgId']
  const given = names.map(name => call.text(name)).find(Number)
  const group = given && library.groupOf(given)
  if (!group) return own
  if (!messenger.groups.memberOf(group.id, String(call.member))) throw refused()
  return String(group.gid)
}

/** A folder knows its library; the top one is named by the request. */
export function placeOf(call: Call, folder: string): Place {
  const member = String(call.member)
  if (!folder || folder === '0') return { library: libraryOf(call), folder: '0', member }
  const entry = call.backend.library.entries.get(folder)
  if (!entry?.isFolder) throw new Refusal(404, '文件夹不存在')
  if (!call.backend.library.roleOf(entry, member)) throw refused()
  return { library: entry.library, folder, member }
}

/** An entry that the member may at least use so far. */
export function entryFor(call: Call, fid: string, role = 1): Entry {
  const { library } = call.backend
  const entry = library.entries.get(fid)
  if (!entry) throw new Refusal(404, '文件不存在')
  if (library.roleOf(entry, String(call.member)) < role) throw refused()
  return entry
}

export const ownerName = (call: Call, member: string) => call.backend.people.get(Number(member))?.name ?? ''

/** As lists of a group's files show it. */
export const rowOf = (call: Call, entry: Entry) => ({
  fid: entry.fid,
  id: entry.fid,
  title: entry.title,
  fileExt: entry.fileExt,
  dataType: entry.isFolder ? 2 : 1,
  size: String(entry.size),
  longFileSize: entry.size,
  creator: entry.creator,
  userName: ownerName(call, entry.creator),
  updateTime: Math.floor(entry.updated / 1000),
  /** What the one who asks may do with it. */
  role: call.backend.library.roleOf(entry, String(call.member)),
  /** The folders that lead to it, from the top. */
  folders: call.backend.library.entries
    .above(entry)
    .toReversed()
    .map(({ title }) => title),
})

/** As downloads and uploads are told of it. */
export const fileOf = (call: Call, entry: Entry) => ({
  fid: entry.fid,
  fileName: entry.title,
  fileExt: entry.fileExt,
  fileSize: String(entry.size),
  dataType: entry.isFolder ? '2' : '1',
  ytenantId: call.backend.people.spacesOf(call.member)[0]?.tenant,
})

export const addressOf = (call: Call, file: string) =>
  `${call.backend.url}/ombra-apcom-file/rest/pc/file/download/${file}`

/** A file at its place, as its upload is told. */
export const boundFile = (call: Call, entry: Entry) => ({
  fid: entry.fid,
  fileName: nameOf(entry),
  fileExt: entry.fileExt,
  size: entry.size,
  fileUrl: addressOf(call, entry.file),
})
