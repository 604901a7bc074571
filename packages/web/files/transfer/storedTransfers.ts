import { fieldsOf, fromJson, givenFields } from '#common/json'
import { logger } from '#common/logger'
import {
  type FileTransferTask,
  type LiveTransfer,
  SourceType,
  type TransferBindInfo,
  TransferState,
} from '#common/transfer'
import type { DBManager } from '#im/database'
import type { StoredTransfer } from '#im/database/file/records'

export const readBindInfo = (bind?: string | null): TransferBindInfo => ({
  ...fieldsOf(fromJson(bind ?? '')),
})

export const liveTransfer = (task: FileTransferTask): LiveTransfer => ({
  ...task,
  bindInfo: readBindInfo(task.bind),
})

export const fromRow = (row: StoredTransfer): LiveTransfer =>
  liveTransfer(givenFields(row) as unknown as FileTransferTask)

/** What the client's last end has cut off: files of the library can go on, others are gone. */
export async function updateSqliteData(file: DBManager['file'], known: ReadonlyMap<string, unknown>) {
  try {
    if (!(await file.hasRootTransfers())) {
      // a transfer may have begun while the table was asked: it is known before it is stored
      if (!known.size) await file.clearFileTransfer()
    } else {
      const rows = (await file.getInterruptedTransfers()).filter(({ fileId }) => !known.has(fileId))
      const isOfLibrary = ({ bind }: StoredTransfer) => readBindInfo(bind).sourceType === SourceType.LIBRARY
      await file.batchUpdateTransfer({ state: TransferState.SUSPENDING }, rows.filter(isOfLibrary))
      await file.batchDeleteFileTransfer(rows.filter(row => !isOfLibrary(row)))
    }
    logger.info({ message: '清理垃圾文件' })
  } catch (error) {
    logger.error({ message: '启动清理传输残留数据失败', extra: { error } })
  }
}

const pageSize = 500

/** The finished transfers of the top, the latest first, in pages. */
export class FinishedPages {
  hasMore = false
  /** Roots on the pages that were not read yet. */
  unread = 0
  private cursor: { beforeFinishTime: number; beforeId: number } | undefined
  private reading: Promise<StoredTransfer[]> | undefined

  constructor(private readonly database: () => DBManager['file']) {}

  async first(): Promise<StoredTransfer[]> {
    this.cursor = undefined
    const [count, rows] = await Promise.all([this.database().getFinishedRootCount(), this.read()])
    this.unread = Math.max(0, count - rows.length)
    return rows
  }

  /** Nothing while another page is on its way. */
  async next(): Promise<StoredTransfer[]> {
    if (!this.hasMore || this.reading) return []
    const rows = await this.read()
    this.unread = this.hasMore ? Math.max(0, this.unread - rows.length) : 0
    return rows
  }

  end() {
    Object.assign(this, { hasMore: false, unread: 0, cursor: undefined })
  }

  private async read() {
    this.reading = this.database().getFinishedTransfers({ ...this.cursor, limit: pageSize })
    try {
      const rows = await this.reading
      const last = rows.at(-1)
      this.hasMore = rows.length === pageSize
      if (last) this.cursor = { beforeFinishTime: last.finishTime ?? 0, beforeId: last.id }
      return rows
    } finally {
      this.reading = undefined
    }
  }
}
