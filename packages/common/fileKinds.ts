import { fieldsOf } from './json'
import { storage, storageKeys } from './storage'
import { matchesExtension } from './text'

const listOf = (extensions: string) => extensions.split(' ')

/** Which files can be edited online, and which open in the client, while the service has not said so itself. */
export const FileExtensionLists = {
  editList: listOf(
    'xltx xlt csv dot potm pptm ppsx xltm docm dotx xlsx dps dpt dotm ppsm et docx pptx txt pps pdf ppt xlsm potx doc wpt wps xls',
  ),
  previewList: listOf(
    'xlt bmp csv potm tif java bat bas xml docm html lrc zip cpp rar 7z ett prg ets png et pptx doc wpt wps cmd xltx dpss tiff gif log dot pptm wpss ppsx pot xltm jpeg dotx jpg htm xlsx c rtf dps h dpt dotm ppsm docx txt pps pdf s ppt xlsm potx asm xlsb xls asp',
  ),
}

const isListedIn = (list: keyof typeof FileExtensionLists) => (extension: string) => {
  const given = storage.get(storageKeys.previewTypes)
  const endings = fieldsOf(given || FileExtensionLists)[list]
  return Array.isArray(endings) && matchesExtension(extension, endings)
}

/** Whether the service edits such files online. A list that it leaves out is empty. */
export const isOnlineEditable = isListedIn('editList')
export const isPreviewable = isListedIn('previewList')

interface FileOwner {
  /** Favourites name the kind of their conversation, and have its group. */
  chatType?: string
  group?: { isInnerGroup: () => boolean; isProjectGroup: () => boolean }
  groupType?: string
  type?: string
}

const PERSON = 4
const ANY_GROUP = 3
const groupKinds: Record<string, number> = { group: 1, project: 2, cooperation: ANY_GROUP }

/** The kind of conversation that a file belongs to, as the pages of documents name it. */
export function getImFileType({ chatType, group, groupType = '', type }: FileOwner): number {
  if (chatType === 'chat') return PERSON
  if (chatType === 'groupchat' && group?.isInnerGroup()) return groupKinds.group!
  if (chatType === 'groupchat' && group?.isProjectGroup()) return groupKinds.project!
  if (chatType) return ANY_GROUP
  return groupKinds[groupType] ?? (type === 'roster' ? PERSON : ANY_GROUP)
}
