import type { TransferBindInfo } from '#common/transfer'

/** Where an upload goes to, as its record keeps it. */
export type UploadTarget = TransferBindInfo

/** What the file service knows of bytes that it has. */
export interface StoredFile {
  id: string
  name?: string
  fileName?: string
  fileKey?: string
  fileSize?: number
}

/** A file or folder on its way up, as far as the file service is asked about it. */
export interface UploadRecord {
  name: string
  /** Without the point. */
  extension?: string
  size: number
  path?: string
  /** From the folder that the user chose. */
  relativePath?: string
  bindInfo: UploadTarget
  taskId?: string
  businessId?: string
  /** The number of parts; later the parts themselves. */
  chunks?: number | object[]
  chunkIndex?: number
  cacheId?: string
  uploadId?: string
  /** The stored file, by the way that its bytes took. */
  onlineFile?: StoredFile
  mergeRes?: StoredFile
  fid?: string
  /** Synced folders alone: ids of the cloud and of the disk. */
  bid?: string
  rootId?: string
  uniqueId?: string
  parentPath?: string
  parentNamePath?: string
}

/** How a step of a synced folder went. */
export interface SyncReply {
  success?: boolean
  fid?: string
  errorMessage?: string
  message?: string
  /** What the user can do about a failure: 1 retry, 2 replace, 3 keep both, 4 go on. */
  availableActions?: number[]
}

/** A stored file at its place. */
export interface BoundFile extends SyncReply {
  cloudVersionId?: string
}
