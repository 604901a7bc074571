import { CHAT_TYPE, type ChatType } from '../constants'
import { imService } from '../requests/imService'
import { operation } from '../requests/operation'
import type { KWIMChat } from '../types'
import type { GroupRecords } from './records'

type FileType = 'file' | 'image' | 'microvideo'

interface SharedFileQuery {
  /** The conversation's id. */
  id: string
  type?: ChatType
  fileType?: FileType
  start?: number
  size?: number
  /** Only what these members sent; outside groups that can be one alone. */
  creator?: string[]
  startDate?: number | string
  endDate?: number | string
}

interface WireFile {
  packetId: string
  creator?: string
  ownerId?: string
  [field: string]: unknown
}

export interface SharedFile {
  /** The message's id. */
  id: string
  creator: string
  /** The group, or the two sides of the conversation. */
  owner: { id: string; type: ChatType }[]
  [field: string]: unknown
}

export interface SharedFiles {
  list?: SharedFile[]
  total?: number
  [field: string]: unknown
}

export function sharedFiles(chat: KWIMChat, { idOf }: GroupRecords) {
  const { http, im } = imService(chat)

  function read({ ownerId = '', ...file }: WireFile, type: ChatType): SharedFile {
    const [one, other] = ownerId.split('::')
    const owners = type === CHAT_TYPE.GROUP_CHAT ? [ownerId] : [one, other]
    const owner = owners.map(address => ({ id: idOf(address), type }))
    return { ...file, id: file.packetId, creator: idOf(file.creator), owner }
  }

  function bodyOf({ id, type, fileType = 'file', start, size, ...query }: SharedFileQuery) {
    const { creator = [], startDate, endDate } = query
    return {
      mucName: id,
      username: chat.getUserID(),
      fileType,
      start: Math.trunc(start ?? 0),
      size: Math.trunc(size ?? 20),
      ...(type === CHAT_TYPE.GROUP_CHAT
        ? creator.length > 0 && { creators: creator }
        : creator.length === 1 && { creator: creator[0] }),
      ...(startDate && endDate && { startDate, endDate }),
    }
  }

  async function load(query: SharedFileQuery & { type: ChatType }): Promise<SharedFiles> {
    const { id, type } = query
    const user = chat.getUserID()
    const path =
      type === CHAT_TYPE.GROUP_CHAT
        ? im`shareattachment/room/attachment/${id}/${user}`
        : im`shareattachment/persional/attachment/${user}/${id}`
    const answer = await http.post<{ list?: WireFile[] }>(path, bodyOf(query))
    return { ...answer, list: answer.list?.map(file => read(file, type)) }
  }

  return {
    /** The files, pictures or videos that were sent in a conversation. */
    getSharedFiles: operation(
      (query: SharedFileQuery) => query.id && load({ ...query, type: query.type ?? CHAT_TYPE.CHAT }),
    ),
  }
}
