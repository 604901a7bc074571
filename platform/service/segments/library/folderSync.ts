/*
 * Takes folders of a computer into the library step by step: open the folder, create those below
 * it, check a name, bind an uploaded file, rename. Deleted folders and taken names are not thrown
 * but answered with success false and the numbers of the actions the client may offer. The checks
 * just look, while bind writes; bind tests the folders and looks for the name again, because the
 * library can change between the two requests.
 */
import type { Call } from '../../http/call'
import { Refusal } from '../../http/reply'
import type { Routes } from '../../http/routes'
import { type Entry, type Place, nameOf } from '../../library/entries'
import { roles } from '../../library/rights'
import { entryFor, placeOf } from './place'

/** What the member can do about a refusal. */
const actions = { retry: 1, overwrite: 2, keepBoth: 3, goOn: 4 }
/** How names that are taken are met. */
const overwrites = '3'

const refused = (errorMessage: string, availableActions: number[], more: object = {}) => ({
  success: false,
  errorMessage,
  availableActions,
  ...more,
})

/** Folders of the path that are not there any more. */
const goneFolders = (call: Call) =>
  [...call.text('parentPath').split(','), call.text('bid')].filter(
    fid => fid && fid !== '0' && !call.backend.library.entries.get(fid),
  )

/**
 * The same folder can turn up twice, as the last part of parentPath and as bid. With parentPath
 * '7,9,' and bid '9', and 9 gone, the filter finds 9 twice and the set leaves it once.
 */
const folderGone = (deletedBidList: string[]) =>
  refused('文库中的文件夹已被删除', [actions.goOn], { deletedBidList: [...new Set(deletedBidList)] })

const fileNameIn = (call: Call) => nameOf({ title: call.text('fileName'), fileExt: call.text('fileExt') })

/** The file that gets a new version: the named one, or the one whose name is taken. */
function knownFile(call: Call, place: Place, name: string): Entry | undefined {
  // A fid whose entry no longer exists counts as not given, and the name decides. For an existing
  // one entryFor is asked with the right to change.
  const fid = call.text('fid')
  return fid && call.backend.library.entries.get(fid)
    ? entryFor(call, fid, roles.change)
    : taken(call, place, name)
}
const taken = (call: Call, place: Place, name: string) => call.backend.library.entries.find(place, name)

function check(call: Call) {
  const gone = goneFolders(call)
  if (gone.length) return folderGone(gone)
  const isTaken = taken(call, placeOf(call, call.text('bid')), fileNameIn(call))
  // A policy that is already chosen ends the question: '3' succeeds even if the name is taken.
  // Empty text and '0' both count as no choice, so the conflict is reported.
  if (!isTaken || Number(call.text('conflictPolicy'))) return { success: true }
  return refused('文库中已有同名文件', [actions.overwrite, actions.keepBoth])
}

function checkVersion(call: Call) {
  const gone = goneFolders(call)
  if (gone.length) return folderGone(gone)
  // The other way round from check: a match is needed here, as a new version must have a file to
  // belong to.
  const isKnown = knownFile(call, placeOf(call, call.text('bid')), fileNameIn(call))
  return isKnown ? { success: true } : refused('文库中的文件已被删除', [actions.keepBoth])
}

/**
 * The fid names the entry in the library, cloudVersionId the stored content it holds now.
 */
const bound = ({ fid, file }: Entry) => ({ success: true, fid, cloudVersionId: file })

function bind(call: Call, takesVersion: boolean) {
  const gone = goneFolders(call)
  if (gone.length) return folderGone(gone)
  const { files, library } = call.backend
  const file = call.text('fileId')
  const stored = files.describe(file)
  // An unknown upload throws, unlike the refusals around it, which offer the client an action.
  if (!stored) throw new Refusal(404, '文件不存在')
  const place = placeOf(call, call.text('bid'))
  const known = takesVersion ? knownFile(call, place, stored.name) : taken(call, place, stored.name)
  // A known file gets a version if the request is for one, or if the policy is '3'. In the
  // remaining cases, a taken name with another policy among them, a new entry is added. The '3' is
  // a value of conflictPolicy and has nothing to do with the action numbers, where 3 is keepBoth.
  const isReplaced = known && (takesVersion || call.text('conflictPolicy') === overwrites)
  return bound(
    isReplaced
      ? library.entries.addVersion(known.fid, file)!
      : library.entries.addFile(place, file, stored.name),
  )
}

const up = 'POST /rest/v3/pc/local/sync/up'

/** Folders of a member's computer find their way into the library. */
export const folderSyncRoutes: Routes = {
  [`${up}/init`]: call => {
    const { entries } = call.backend.library
    const bid = call.text('bid')
    const place = placeOf(call, bid)
    const folder = entries.get(bid)
    // The path in the answer runs from the outermost folder down to bid, so the list is reversed:
    // above as 5, 2 and bid 9 give '2,5,9,'. A bid without an entry has nothing above it, and '0'
    // gives '0,'. The comma at the end leaves an empty part, which goneFolders skips when the path
    // comes back.
    const above = folder ? entries.above(folder).map(({ fid }) => fid) : []
    return {
      success: true,
      fid: entries.openFolder(place, [call.text('fileName')]),
      parentPath: `${[...above.toReversed(), bid].join(',')},`,
    }
  },
  [`${up}/create/folder`]: call => {
    const gone = goneFolders(call)
    if (gone.length) return folderGone(gone)
    const place = placeOf(call, call.text('bid'))
    return { success: true, fid: call.backend.library.entries.openFolder(place, [call.text('fileName')]) }
  },
  [`${up}/upload/file/check`]: check,
  [`${up}/uploadNewVersion/file/check`]: checkVersion,
  [`${up}/upload/file/bind`]: call => bind(call, false),
  [`${up}/uploadNewVersion/file/bind`]: call => bind(call, true),
  [`${up}/rename`]: call => {
    const { entries } = call.backend.library
    const entry = entries.get(call.text('fid'))
    if (!entry) return refused('文库中的文件已被删除', [actions.keepBoth])
    // The text 'folder' marks the kind of entry and is no extension, so it must not end up in the
    // name.
    const isFolder = call.text('fileExt') === 'folder'
    const name = { title: call.text('fileName'), fileExt: isFolder ? '' : call.text('fileExt') }
    // The search covers the entry's present parent. The library is taken from the entry itself,
    // whatever placeOf gives for that parent.
    const other = entries.find({ ...placeOf(call, entry.parent), library: entry.library }, nameOf(name))
    // Finding the entry itself is no conflict, so a rename to the name it already has goes
    // through.
    if (other && other.fid !== entry.fid) return refused('文库中已有同名文件', [actions.retry])
    entries.rename(entry.fid, name)
    return { success: true }
  },
  // Nothing is undone: folders and files taken in so far stay in the library.
  [`${up}/cancel`]: () => ({}),
  /** Where a browser shows the folder. */
  'GET /rest/v3/pc/jump/url': call => {
    const { fid } = entryFor(call, call.text('fid'))
    return { webUrl: `${call.backend.url}/sorrel-ec-file/zul-wh/file/index.html#/folder?open=${fid}` }
  },
}
