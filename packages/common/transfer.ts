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
