import { BaseList, type Callbacks, type ChatType, type IMFile } from '#im/client'
import type { SharedFiles } from '#im/client'
import type { IMMessage } from '../messages/message'
import { notBuilt } from '../notBuilt'
import type { FileUpdate } from '../types'
import type { IMFileRecord } from './fileRecord'

export interface SharedFilesQuery {
  /** The conversation. */
  id: string
  type: ChatType
  fileType?: 'file' | 'image' | 'microvideo' | ''
  start?: number
  size?: number
  creator?: string[]
  startDate?: string
  endDate?: string
  /** The caller wants the service's answer as it is. */
  directUseInView?: boolean
}

export interface UploadedFile {
  /** The message's id. */
  id: string
  res: { attachId?: string; fileUrl?: string; fileName?: string; fid?: string }
  /** 1 for a picture. */
  mediaType?: number
  spaceId?: string
  to: string
  type: ChatType
  digestText?: string
}

interface UploadParameters {
  id: string
  spaceId?: string
  type: ChatType
  to: string
  mediaType?: number
}

export type LocalFile = Pick<IMFile, 'size' | 'name' | 'path' | 'width' | 'height'>

/** The files that were shared in conversations, by the ids of their messages. */
export class FileCache extends BaseList<IMFileRecord> {
  /** By conversation, the newest first. */
  readonly fileList = new BaseList<BaseList<IMFileRecord>>()

  updateCache(_update: FileUpdate): IMFileRecord | undefined {
    return undefined
  }

  getSharedFiles(
    _query: SharedFilesQuery & Callbacks<SharedFiles | { isEnd: boolean; list: IMFileRecord[] }>,
  ): void {
    notBuilt('FileCache.getSharedFiles')
  }

  getFileList(_conversationId: string): IMFileRecord[] | undefined {
    return notBuilt('FileCache.getFileList')
  }

  removeFileList(_conversationId: string): void {}

  removeCache(_id: string): void {}

  destory(): void {
    this.clear()
    this.fileList.clear()
  }

  /** Shows a file that is on its way to the service. */
  addUploadFile(_file: LocalFile, _upload: UploadParameters): IMMessage | undefined {
    return notBuilt('FileCache.addUploadFile')
  }

  sendFileMessage(
    _options: UploadedFile & {
      success?: (message: IMMessage, options: UploadedFile) => void
      error?: Callbacks['error']
    },
    _file: { path?: string },
  ): void {
    notBuilt('FileCache.sendFileMessage')
  }
}
