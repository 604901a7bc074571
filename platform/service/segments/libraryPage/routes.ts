import type { Call } from '../../http/call'
import type { Routes } from '../../http/routes'
import { nameOf } from '../../library/entries'
import { roles } from '../../library/rights'
import { writeDocument } from '../../office/index'
import { companyPage } from '../../pages/companyPage'
import { translatorFor } from '../../pages/language'
import { entryFor } from '../library/place'
import code from './page.js?raw'
import style from './page.css?raw'

/** The member's own library, and those of his groups that have one. */
function libraries(call: Call) {
  const { messenger, people } = call.backend
  const spaces = people.spacesOf(call.member)
  const groups = messenger.groups.of(String(call.member)).filter(({ space }) => space !== null)
  return [
    { title: translatorFor(call)('我的文件'), groupId: '0', dataFrom: 1, tenant: spaces[0]?.tenant },
    ...groups.map(({ gid, name, space }) => ({
      title: name,
      groupId: String(gid),
      dataFrom: 2,
      tenant: spaces.find(({ id }) => id === space)?.tenant,
    })),
  ]
}

/** The web application of the document library. */
export const pageRoutes: Routes = {
  'GET /zul-wh/file/index.html': companyPage('文库', code, style),
  'GET /zul-wh/file/libraries': libraries,
  'GET /zul-wh/file/text': call => {
    const { files, library } = call.backend
    const fid = call.text('fid')
    return { text: files.textOf(library.entries.get(fid) ? entryFor(call, fid, roles.preview).file : fid) }
  },
  'POST /zul-wh/file/text': call => {
    const { files, library } = call.backend
    const [fid, text] = [call.text('fid'), call.text('text')]
    const sent = !library.entries.get(fid) && files.describe(fid)
    if (sent) {
      files.change(fid, writeDocument(sent.name, text))
      return {}
    }
    const entry = entryFor(call, fid, roles.change)
    library.entries.addVersion(fid, files.store(writeDocument(nameOf(entry), text), String(call.member)))
    return {}
  },
  /** From the library down to a folder. */
  'GET /zul-wh/file/folders': call => {
    const folder = entryFor(call, call.text('fid'))
    const library = libraries(call).find(({ groupId }) => groupId === folder.library) ?? libraries(call)[0]
    const { entries } = call.backend.library
    return [library, ...entries.above(folder).toReversed(), folder]
  },
}
