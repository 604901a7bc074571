/*
 * Answers requests for a folder's entries in pages, for a search, and for further hits by their
 * ids. Listing and searching first settle the library and folder with placeOf, which refuses
 * whoever may not look there. What they find goes through filtered, where the request's filters
 * and the member's role decide what stays and in which order. rowOf then shapes the entries for
 * the reply.
 */
import type { Call } from '../../http/call'
import type { Routes } from '../../http/routes'
import { type Entry, nameOf } from '../../library/entries'
import { placeOf, rowOf } from './place'

const listOf = (extensions: string) => extensions.split(' ')

/** The numbers under which lists filter kinds; 1 is a folder, 8 all else. */
const kinds: Record<string, string[]> = {
  2: listOf('doc docx wps txt md'),
  3: listOf('xls xlsx csv et'),
  4: listOf('ppt pptx dps'),
  5: ['pdf'],
  6: listOf('png jpg jpeg gif bmp svg webp'),
  7: listOf('mp3 wav m4a mp4 mov avi mkv webm'),
}

function kindOf({ isFolder, fileExt }: Entry): string {
  if (isFolder) return '1'
  // Endings are compared in lower case: 'PDF' gives '5', and 'zip', which is in no list, gives
  // '8'.
  return Object.keys(kinds).find(kind => kinds[kind]!.includes(fileExt.toLowerCase())) ?? '8'
}

/**
 * Digits compare as numbers, so '2' comes before '10'.
 */
const byName = new Intl.Collator('zh', { numeric: true })
type Order = (one: Entry, other: Entry) => number
/**
 * Odd numbers sort upwards and even ones downwards: by name, by time of change, by size.
 */
const orders: Record<string, Order> = {
  1: (one, other) => byName.compare(one.title, other.title),
  2: (one, other) => byName.compare(other.title, one.title),
  3: (one, other) => one.updated - other.updated,
  4: (one, other) => other.updated - one.updated,
  5: (one, other) => one.size - other.size,
  6: (one, other) => other.size - one.size,
}

/** What the request's filter lets through, and the member may see; folders first. */
export function filtered(call: Call, entries: Entry[]): Entry[] {
  // Splitting an empty text gives one empty part, which is dropped here; an empty list then lets
  // every kind through.
  const allowed = call.text('fileExtTypeList').split(',').filter(Boolean)
  const creators = call.text('creatorList').split(',').filter(Boolean)
  // A missing or zero time leaves its end open. Both are in seconds, while `updated` is in
  // milliseconds; the second added below lets an entry of 100,900 pass an endTime of 100.
  const [from, to] = [Number(call.text('startTime')) || 0, Number(call.text('endTime')) || Infinity]
  // An unknown or missing sort means newest first.
  const order = orders[call.text('sort')] ?? orders[4]!
  return entries
    .filter(
      entry =>
        (!allowed.length || allowed.includes(kindOf(entry))) &&
        (!creators.length || creators.includes(entry.creator)) &&
        entry.updated / 1000 >= from &&
        entry.updated / 1000 <= to + 1 &&
        call.backend.library.roleOf(entry, String(call.member)) > 0,
    )
    .toSorted((one, other) => other.isFolder - one.isFolder || order(one, other))
}

/** A search answers with the first hits whole, and with the ids of the others. */
export const wholeHits = 20

export const listRoutes: Routes = {
  'GET /rest/v3/pc/group/file/list': call => {
    const { library, folder } = placeOf(call, call.text('parentId'))
    const found = filtered(call, call.backend.library.entries.children(library, folder))
    const count = Number(call.text('count')) || 20
    // Pages count from 1: page 3 with a count of 50 starts at 100. The total below counts what
    // passed the filter, not the page.
    const start = ((Number(call.text('page')) || 1) - 1) * count
    return {
      list: found.slice(start, start + count).map(entry => rowOf(call, entry)),
      total: found.length,
    }
  },
  'GET /rest/v3/pc/search/group': call => {
    const { entries } = call.backend.library
    const keyword = call.text('keyword')
    const { library, folder } = placeOf(call, call.text('parentId'))
    // At the top the whole library is searched, otherwise whatever has the folder somewhere above
    // it.
    const isBelow = (entry: Entry) => folder === '0' || entries.above(entry).some(({ fid }) => fid === folder)
    // The name includes the ending, the title doesn't: 'txt' finds a.txt, but nothing in its title
    // gets marked.
    const hits = entries.all(library).filter(entry => nameOf(entry).includes(keyword) && isBelow(entry))
    return {
      list: filtered(call, hits).map((entry, place) => {
        const row = rowOf(call, entry)
        // Marks the first occurrence alone; $& stands for the text that was found.
        const title = entry.title.replace(keyword, '<em>$&</em>')
        return place < wholeHits ? { ...row, title } : { fid: row.fid, title, dataType: row.dataType }
      }),
    }
  },
  'POST /rest/v3/pc/search/group/next': call => {
    const { library } = call.backend
    const found = call.texts('fidList').flatMap(fid => library.entries.get(fid) ?? [])
    return { list: filtered(call, found).length ? found.map(entry => rowOf(call, entry)) : [] }
  },
}
