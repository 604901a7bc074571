import { formatTimestamp } from '#common/dateText'
import { formatFileSize } from '#common/fileSize'
import { type Fields, fieldsOf, numberIn, textOf } from '#common/json'
import { vuexBridge } from '#common/vuexBridge'
import { type FileChat, isManager } from './fileChat'

/** A line of the list: a file or folder of a library, or a file that was sent. */
export interface FileRow {
  /** By what it is ticked, transferred and found again. */
  key: string
  fid: string
  name: string
  extension: string
  isFolder: boolean
  isDeleted: boolean
  /** Who put it there. */
  creator: string
  uploader: string
  size: number
  time: string
  /** What a search found inside. */
  excerpt: string
  /** As the service or the cache has it. */
  record: Fields
}

const withEnding = (name: string, ending: string) =>
  !ending || name.toLowerCase().endsWith(`.${ending.toLowerCase()}`) ? name : `${name}.${ending}`

/** Of a library's file the title has no ending, though it may look like one; a sent file may have any name. */
function nameOf({ title, fileExt, name, type }: Fields): string {
  const own = textOf(title)
  if (own) return fileExt ? `${own}.${textOf(fileExt)}` : own
  return withEnding(textOf(name), textOf(type))
}

function uploaderOf(file: Fields, { group, entity }: FileChat): string {
  const creator = textOf(file.creator)
  const contact = fieldsOf(file.creater)
  const known = textOf(file.userName) || textOf(contact.name) || textOf(contact.spellName)
  if (known || !creator) return known
  if (group) return group.get(creator)?.roster?.name ?? ''
  return entity?.id === creator ? (entity.name ?? '') : textOf(vuexBridge.getLogonUser()?.name)
}

export function toFileRow(file: Fields, chat: FileChat): FileRow {
  const fid = textOf(file.fid) || (chat.hasLibrary ? textOf(file.id) : '')
  return {
    key: fid || textOf(file.path) || textOf(file.id),
    fid,
    name: nameOf(file),
    extension: (textOf(file.fileExt) || textOf(file.type)).toLowerCase(),
    isFolder: Number(file.dataType) === 2,
    // without the field nothing is said of it
    isDeleted: file.deleteFlag === null || Number(file.deleteFlag) === 1,
    creator: textOf(file.creator) || textOf(fieldsOf(file.creater).id),
    uploader: uploaderOf(file, chat),
    size: numberIn(file.longFileSize) ?? numberIn(file.size) ?? 0,
    time: formatTimestamp(numberIn(file.updateTime) ?? numberIn(file.dateline), 'yyyy-MM-dd HH:mm'),
    excerpt: textOf(file.fewContent),
    record: file,
  }
}

export const detailOf = ({ uploader, isFolder, size, time }: FileRow): string =>
  [uploader, isFolder ? '' : formatFileSize(size), time].filter(Boolean).join(' · ')

/** Owner and administrators of the group, and whoever put the file there. */
export const mayManage = ({ creator }: FileRow, chat: FileChat): boolean =>
  isManager(chat) || (creator !== '' && creator === textOf(vuexBridge.getLogonUser()?.member_id))

/** A name around the first place of the keyword. */
export function splitAtFirst(text: string, keyword: string): [before: string, found: string, after: string] {
  const at = keyword ? text.toLowerCase().indexOf(keyword.toLowerCase()) : -1
  return at < 0
    ? [text, '', '']
    : [text.slice(0, at), text.slice(at, at + keyword.length), text.slice(at + keyword.length)]
}
