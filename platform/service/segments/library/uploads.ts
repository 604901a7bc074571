/*
 * Brings files, folders and new documents into a library. An upload comes in two requests: its
 * bytes are already stored under an id when bind or bindIm arrives to give that id a place.
 * placeOf settles the library and folder from the request, and the library's entries then take up
 * the file or folder. Names can be checked beforehand, and new documents are written from a few
 * templates.
 */
import { randomUUID } from 'node:crypto'
import { type Call, isFields } from '../../http/call'
import { Refusal } from '../../http/reply'
import type { Routes } from '../../http/routes'
import { nameOf, splitName } from '../../library/entries'
import { roles } from '../../library/rights'
import { writeDocument } from '../../office/index'
import { languageOf, translator } from '../../pages/language'
import { addressOf, boundFile, entryFor, placeOf } from './place'

/** The folders of a path of the member's disk, without the file's own name. */
const foldersIn = (path: string) => path.split('/').filter(Boolean)

/**
 * The names are also the keys for translation, so a changed name needs its translations changed
 * too. A client sends the id back as templateId.
 */
const templates = [
  { id: '1', name: '新建文字文档', fileExt: 'docx' },
  { id: '2', name: '新建表格文档', fileExt: 'xlsx' },
  { id: '3', name: '新建演示文档', fileExt: 'pptx' },
]

function storedFile(call: Call) {
  // Anything but a set of fields counts as empty; the id is then the text 'undefined' and is
  // looked up like any other.
  const given = isFields(call.fields.fileInfoDTO) ? call.fields.fileInfoDTO : {}
  const file = String(given.fileId)
  const stored = call.backend.files.describe(file)
  if (!stored) throw new Refusal(404, '文件不存在')
  return { file, name: stored.name }
}

function givenName(call: Call, field: string): string {
  // Spaces around a name are dropped, so one made of spaces alone is refused as empty.
  const name = call.text(field).trim()
  if (!name) throw new Refusal(400, '名称不能为空')
  return name
}

export const uploadRoutes: Routes = {
  'GET /rest/pc/doc/taskId': () => ({ taskId: randomUUID() }),
  'GET /rest/v3/config/getBucketFlag': () => ({ privateBucketFlag: false }),
  'GET /rest/v3/pc/config/templateList'(call) {
    const t = translator(languageOf(call))
    return { templateList: templates.map(template => ({ ...template, name: t(template.name) })) }
  },

  'POST /rest/v3/pc/file/duplicateNameCheck': call => {
    const place = placeOf(call, call.text('bid'))
    const { library } = call.backend
    const checkResult = call.texts('fileNameList').map(fileName => {
      const taken = library.entries.find(place, fileName)
      // Stays undefined when the name is free, which is why it is turned into a boolean below.
      const mayChange = taken && library.roleOf(taken, place.member) >= roles.change
      return {
        fileName,
        duplicateFlag: Boolean(taken),
        canCoverNewVersionFlag: Boolean(mayChange),
        fid: taken?.fid,
      }
    })
    return { checkResult }
  },

  /** A stored file finds its place in a library: as a new version, or below the folders of its path. */
  'POST /rest/pc/doc/bind': call => {
    const { file, name } = storedFile(call)
    const { entries } = call.backend.library
    const fid = call.text('fid')
    // For a new version the place is that of the existing entry: dirId and localPath aren't read,
    // but the member needs the role to change it.
    if (fid) return boundFile(call, entries.addVersion(entryFor(call, fid, roles.change).fid, file)!)
    const place = placeOf(call, call.text('dirId'))
    // foldersIn keeps the last part, so the file's name is cut off here: '/方案/图/a.txt' leaves 方案
    // and 图.
    const folder = entries.openFolder(place, foldersIn(call.text('localPath')).slice(0, -1))
    // The folder just opened replaces the one in `place`, and the name comes from storage rather
    // than from the path.
    return boundFile(call, entries.addFile({ ...place, folder }, file, name))
  },

  /** A file finds its place in a conversation. That of a group stands in its library, too. */
  'POST /rest/pc/doc/bindIm': call => {
    const { file, name } = storedFile(call)
    const { library } = call.backend
    const place = placeOf(call, call.text('dirId'))
    // Between two people there is no group: nothing is added to a library, and the id of the
    // stored file serves as its fid.
    if (library.groupOf(place.library)) return boundFile(call, library.entries.addFile(place, file, name))
    const { size = 0 } = call.backend.files.describe(file) ?? {}
    return {
      fid: file,
      fileName: name,
      fileExt: splitName(name).fileExt,
      size,
      fileUrl: addressOf(call, file),
    }
  },

  'POST /rest/v3/pc/file/upload/emptyDir': call => {
    const place = placeOf(call, call.text('bid'))
    // Nothing is cut off here, because the whole path consists of folders.
    call.backend.library.entries.openFolder(place, foldersIn(call.text('localPath')))
    return {}
  },
  'POST /rest/v3/pc/file/folder/create': call => {
    const place = placeOf(call, call.text('bid'))
    const title = givenName(call, 'name')
    const { entries } = call.backend.library
    // Only a folder with exactly the same title is in the way; a file of that title isn't.
    const isTaken = entries
      .children(place.library, place.folder)
      .some(one => one.isFolder && one.title === title)
    if (isTaken) throw new Refusal(409, '已存在同名文件夹')
    return { fid: entries.addFolder(place, title).fid }
  },
  'POST /rest/v3/pc/file/createNewFile': call => {
    const place = placeOf(call, call.text('bid'))
    // An unknown templateId gives the first template, a text document.
    const { fileExt } = templates.find(({ id }) => id === call.text('templateId')) ?? templates[0]!
    // '周报' with template 1 becomes '周报.docx'. A blank name throws here, before anything is stored.
    const name = nameOf({ title: givenName(call, 'fileName'), fileExt })
    // Storing comes first, since the entry needs the id of the stored file.
    const file = call.backend.files.store(writeDocument(name, ''), place.member)
    return { fid: call.backend.library.entries.addFile(place, file, name).fid }
  },
}
