import type { TransferBindInfo } from './transfer'

/** A file or folder of the disk that is to be uploaded. */
export interface ScannedEntry {
  path: string
  name: string
  /** From the chosen folder on, its own name included. */
  relativePath: string
  fileId: string
  /** The `fileId` of the folder above. */
  pid?: string
  /** Of the top entry. */
  rootId: string
  /** Tells a file also after it was renamed. */
  uniqueId: string
  /** Missing when it could not be read. */
  fileType?: 'file' | 'folder'
  size: number
  /** Without the point; "folder" for folders. */
  extension: string
  children?: ScannedEntry[]
  /** The library's own file or folder, when there is one: an upload becomes its new version. */
  fid?: string
  /** The library's folder above. */
  bid?: string
  /** The library's folders above, joined by commas. */
  parentPath?: string
  /** The names of the folders above. */
  parentNamePath?: string
  dataCenterHost?: string
}

type Id = string | number

/** Where an upload goes in the document library, and what goes there. */
export interface LibraryUploadRequest {
  /** "file" and "folder" let the user choose; for anything else `fileList` says what. */
  type?: string
  fileList?: { path: string }[]
  dirId?: Id
  groupId?: string
  chatId?: string
  fromId?: string
  to?: string
  /** The kind of library: 2 a group's, 4 that of a project group. */
  dataFrom?: number
  yorgId?: Id
  orgId?: Id
  ytenantId?: string
  qzId?: Id
  memberId?: string
  /** The file of which the upload is a new version. */
  fid?: string
  maxUploadSize?: number
  /** By the target's tenant: the bytes go to the storage itself, and to a private one. */
  directBucket?: boolean
  privateBucketFlag?: boolean
  /** The library when missing. */
  sourceType?: TransferBindInfo['sourceType']
  authId?: string
  /** What the transfer list says of the place. */
  navigation?: string
}

/** A file or folder of the library, as its pages and lists name it. */
export interface LibraryItem {
  fid: string
  fileName?: string
  title?: string
  fileExt?: string
  fileSize?: number | string
  /** 2: a folder. */
  dataType?: number | string
  ytenantId?: string
  entityType?: number | string
  extend?: object
  pid?: string
  versionId?: string
  dataCenterHost?: string
}

export interface LibraryDownloadRequest {
  data: LibraryItem[]
  /** The folders down to the one shown. */
  navigation?: { title: string }[]
  /** They lie in a folder that others share. */
  isShared?: boolean
  /** Asked for by the built-in browser, which tells the user itself. */
  fromBrowser?: boolean
}

/** A folder that the user has chosen as the place for files. */
export interface LibraryFolder {
  targetBid: string
  targetDataFrom: number | string
  targetGroupId?: string
  targetYorgId?: string
}
