import type { ChatImage, FileTarget, ImageTextDraft, UploadFile, UploadTarget } from '../chatUploads'
import type { LibraryFolder, LibraryUploadRequest } from '../library'
import type { Attributes } from '../records'
import { action } from './action'

/** A copy that the file service made for a conversation, as it tells of it. */
export interface CopiedFile {
  fid: string
  filename: string
  fileext: string
  filesize: number
  filepath: string
}

/** Where a file of a chat belongs. */
export interface FileScope {
  qz_id?: string
  ytenantId?: string
  /** 1: files of the enterprise, 2: personal ones. */
  entityType?: number
}

export const filesActions = {
  /** Each shows its message at once, with how its upload goes. Of a picture the answer says whether it was sent. */
  sendImageMessage: action<{ image: ChatImage; target: UploadTarget }, boolean>(),
  sendImageTextMessage: action<ImageTextDraft>(),
  uploadIMFile: action<{ file: UploadFile; target: FileTarget }>(),
  /** Each takes up a message again whose upload failed; by its id. */
  retryFileUpload: action<string>(),
  retryImageUpload: action<string>(),
  retryImageTextMessage: action<string>(),
  /** Into the transfer list. Answers when the file is there, or with nothing when it will not come. */
  downloadIMFile: action<
    { fileInfo: Attributes; contentType?: number; isSaveAs?: boolean; downloadPath?: string } & FileScope,
    { suffixFileName: string; location: string } | undefined
  >(),
  /** Past the list of transfers. Answers with the path, or rejects. `onProgress` hears the part that is there, up to 1. */
  fetchFile: action<{ url: string; path: string; onProgress?: (part: number) => void }, string>(),
  /** Lets the user choose the folder for downloads, and answers with it. Empty when none was chosen. */
  chooseDownloadDirectory: action<{ save?: boolean }, string>(),
  /** Whether the service keeps a large file back. The user has been told. */
  isHeldBack: action<{ file: Attributes } & FileScope, boolean>(),
  /** Each opens a page of the document service. */
  previewFile: action<Attributes>(),
  openOnlineEdit: action<Attributes>(),
  /** Whether files may be sent on, downloaded or kept. A refusal rejects; the user has been told, unless it says why. */
  validateFilesForAction: action<
    {
      toValidateData: unknown
      action: '下载' | '转发' | '转存'
      qz_id?: string
      entityType?: number
      showAlert?: boolean
    },
    unknown
  >(),
  /** Into the transfer list, after the user has chosen what and has decided about names that are taken. */
  startLibraryUpload: action<LibraryUploadRequest>(),
  /** A `LibraryDownloadRequest`; pages send it, too, so it is looked at before it is used. */
  startLibraryDownload: action<Attributes>(),
  uploadDroppedFilesToLibrary: action<Attributes>(),
  /** Lets the user choose a folder of the document library for a file, or for what a message holds. */
  saveToLibrary: action<{ entityType?: unknown; groupId?: string; file?: Attributes; message?: object }>(),
  /** Lets the user choose a folder of the document library. Nothing when he chose none. */
  pickLibraryFolder: action<{ entityType?: unknown; groupId?: string }, LibraryFolder | undefined>(),
  /** The library's page for sharing a file or folder by a link. */
  openLibraryShareLink: action<{ fid: string; fromId?: string; ytenantId?: string }>(),
}
