/** Where an upload, a download or a synchronised file stands. */
export const TransferState = {
  SUSPENDING: 'suspending',
  DOWNLOADING: 'downloading',
  COMPLETE: 'complete',
  EXCEPTION: 'exception',
  WAITING: 'waiting',
  UPLOADING: 'uploading',
  MERGING: 'mergeing',
  DELETE: 'delete',
  BINDING: 'binding',
  /** Only in synchronised folders: a file that is not to be uploaded. */
  IGNORE: 'ignore',
} as const

/** PART_COMPLETE counts as finished while some children are not; INIT once that part has left the list. */
export const FolderStatus = { COMPLETE: 1, PART_COMPLETE: 2, INIT: 3 } as const

/** FINISHED names a list only. */
export const TransferType = { UPLOAD: 1, DOWNLOAD: 2, FINISHED: 3 } as const

export const TransferFileType = { FILE: 'file', FOLDER: 'folder' } as const

/** Where a transfer was asked for. */
export const SourceType = { LIBRARY: 'library', IM: 'IM', WEB: 'WEB', SYNC: 'SYNC' } as const

type Value<Table> = Table[keyof Table]
type Id = string | number

/** Where a file comes from or goes to; which fields there are depends on who asked for the transfer. */
export interface TransferBindInfo {
  sourceType?: Value<typeof SourceType>
  /** "ec_social" is the user's own space. */
  ytenantId?: string
  /** 1: files of the enterprise, 2: personal ones. */
  entityType?: number | string
  /** The bytes go to the storage itself, not through the file service. */
  directBucket?: boolean
  privateBucketFlag?: boolean
  /** The application for which the file service keeps the file. */
  authId?: string
  /** In bytes. */
  maxUploadSize?: number
  qzId?: Id
  spaceId?: Id
  memberId?: string
  groupId?: string
  dataFrom?: number
  dirId?: Id
  fromId?: string
  orgId?: Id
  yorgId?: Id
  /** The conversation that a chat file is for. */
  to?: string
  type?: string
  /** An archive that is uploaded in the place of `path`. */
  tempZip?: string
  /** Where to download a file that the file service does not know. */
  url?: string
  /** The data centre that has the file, when it is not the tenant's. */
  dataCenterHost?: string
  extend?: object
  pid?: string
  versionId?: string
  /** What has the place of a download is to give way: the user has said so. */
  replaces?: boolean
  /** What a download has so far lies under a name of its own. Earlier versions knew none. */
  hasOwnPart?: boolean
  /** Of the file whose bytes a download has so far, as its server names it. */
  partVersion?: string
  /** Size of an upload that the library was asked to take in, and has not answered yet. */
  askedSize?: number
  /** Ids of the files that had its name there before. */
  namesakes?: readonly string[]
  /** The library file of which an upload is a new version. */
  fid?: string
  /** Synced folders alone. */
  rootFid?: string
  conflictPolicy?: number | string
  cloudVersionId?: string
  uploadNewVersion?: boolean
  [field: string]: unknown
}

/** One file or folder on its way up or down, as the local table keeps it. */
export interface FileTransferTask {
  /** Given by the table. */
  id?: number
  fileId: string
  /** The `fileId` of the folder above; the top ones have none. */
  pid?: string
  /** The file's id with the service. */
  fid?: string
  name: string
  size: number
  /** On the disk: what is uploaded, or where a download goes. */
  path: string
  /** From the top folder, its own name included. */
  relativePath?: string
  /** Without the point. */
  extension?: string
  /** Where the list says that it comes from. */
  navigation?: string
  fileType: Value<typeof TransferFileType>
  /** Bytes that are there. */
  transferred?: number
  /** From 0 to 1. */
  percent?: number
  transferType: number
  folderStatus?: number
  createTime?: number
  finishTime?: number
  taskId?: string
  /** `TransferBindInfo` as JSON. */
  bind?: string
  /** The speed, or why it failed. */
  transferMessage?: string
  state?: string
}

/** A file at its place in a chat or the library. */
export interface BoundFileInfo {
  fid?: string
  [field: string]: unknown
}

/** The one record of a transfer that all who look at it share. */
export interface LiveTransfer extends FileTransferTask {
  bindInfo: TransferBindInfo
  /** Uploads: what the service says of the file at its place. */
  bindResult?: BoundFileInfo
  /** When the speed was last measured. */
  lastTime?: number
  /** Folders: bytes that are there, also those that are not shown yet. */
  loadedSize?: number
}

export interface AddTransferFilePayload {
  /** Parents before what lies in them. */
  allFiles: FileTransferTask[]
  /** Those to start: the top ones. */
  rootFiles: FileTransferTask[]
  transferType: number
  /** With "IM" the callbacks are kept for the first file; one that failed can be started again. */
  sourceType?: Value<typeof SourceType>
  success?: (task: LiveTransfer) => void
  error?: (task: LiveTransfer) => void
  progress?: (task: LiveTransfer) => void
}
