import type { PlainSettings } from '#http/plainHttp'
import type { KWIMChat } from '../types'
import { imService } from './imService'

interface StoredFile {
  /** 1 for a picture, whose form also holds its smaller versions. */
  mediaType: 1 | 2
  name: string
  /** The conversation. */
  receiver: string
  type: string
  size: number
}

/** What the stored file is downloaded by. */
export interface StoredAnswer {
  attachId?: string
  url?: string
  data?: { url?: string }
}

/** Stores a file with the IM service. Rejects when that fails. */
export const resourceUploader =
  (chat: KWIMChat) =>
  async (
    form: FormData,
    { mediaType, name, receiver, type, size }: StoredFile,
    onUploadProgress?: PlainSettings['onUploadProgress'],
  ): Promise<StoredAnswer> => {
    const { resource, withToken } = imService(chat)
    const query = { name, mediaType, original: 1, creator: chat.getUserNode(), receiver, type, size }
    const settings = { ...withToken(query), timeout: 0, onUploadProgress }
    return (await chat.surroundings.plainHttp.post<StoredAnswer>(resource`upload`, form, settings)).data
  }
