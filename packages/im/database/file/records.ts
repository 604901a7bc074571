import type { Row } from '#constant/dbSchema'

/** One file or folder that is uploaded or downloaded. `pid` is the parent's `fileId`; the top ones have none. */
export type StoredTransfer = Row<'fileTransfer'> & { id: number; fileId: string }

/** One file or folder of a synchronised folder. */
export type StoredSyncFile = Row<'fileSync'> & { id: number; fileId: string }

/** Both have a table, with the same ways to insert, change and delete. */
export type TransferTable = 'fileTransfer' | 'fileSync'

export interface WithFileId {
  fileId: string
}
