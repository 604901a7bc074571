import { numberIn, textOf } from '#common/json'
import type { ScannedEntry } from '#common/library'
import {
  type FileTransferTask,
  type TransferBindInfo,
  TransferFileType,
  TransferState,
  TransferType,
} from '#common/transfer'

/** A file or folder that is about to become a transfer. */
export type TransferItem = Pick<ScannedEntry, 'fileId' | 'name' | 'path' | 'size' | 'fileType'> &
  Partial<Pick<ScannedEntry, 'pid' | 'fid' | 'relativePath' | 'extension' | 'dataCenterHost'>> & {
    children?: TransferItem[]
  }

interface Request {
  bind: TransferBindInfo
  navigation: string
  transferType: number
  taskId?: string
}

export const isFolderItem = ({ fileType }: Pick<TransferItem, 'fileType'>) =>
  fileType === TransferFileType.FOLDER

function recordOf(item: TransferItem, { bind, navigation, transferType, taskId }: Request): FileTransferTask {
  const { fileId, pid = '', name, size, path, dataCenterHost } = item
  const fileType = isFolderItem(item) ? TransferFileType.FOLDER : TransferFileType.FILE
  return {
    fileId,
    pid,
    navigation,
    taskId,
    bind: JSON.stringify({ ...bind, ...(dataCenterHost && { dataCenterHost }) }),
    state: TransferState.SUSPENDING,
    extension: item.extension || (fileType === TransferFileType.FOLDER ? 'folder' : ''),
    name,
    size: numberIn(size) ?? 0,
    path,
    relativePath: item.relativePath ?? name,
    fid: textOf(item.fid),
    fileType,
    transferType,
    createTime: Date.now(),
  }
}

/** The records of trees, folders before what lies in them. Empty files are only downloaded. */
export function transferRecords(items: readonly TransferItem[], request: Request): FileTransferTask[] {
  return items.flatMap(item => {
    const { children = [] } = item
    const navigation = [request.navigation, item.name].filter(Boolean).join(' > ')
    const below = transferRecords(children, { ...request, navigation })
    const own = recordOf(item, request)
    if (children.length) own.size = sumOf(below.filter(({ pid }) => pid === item.fileId))
    const isKept = request.transferType === TransferType.DOWNLOAD || isFolderItem(item) || own.size > 0
    return isKept ? [own, ...below] : []
  })
}

const sumOf = (records: readonly FileTransferTask[]) => records.reduce((sum, { size }) => sum + size, 0)
