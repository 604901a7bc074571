import { deploymentSettings } from '#common/deployment'
import { type ScannedEntry } from '#common/library'
import {
  type FileTransferTask,
  FolderStatus,
  SourceType,
  type TransferBindInfo,
  TransferFileType,
  TransferState,
  TransferType,
} from '#common/transfer'
import { vuexBridge } from '#common/vuexBridge'
import { joined, scanLocalPaths, separator } from './scanLocalPaths'

/** One file or folder of a synchronised folder, as the table `fileSync` keeps it. */
export interface FileSyncRecord {
  id?: number
  /** The `fileId` of the folder that the user chose. */
  rootId: string
  fileId: string
  /** Follows a file over renames and moves. */
  uniqueId: string
  pid: string
  /** Its id in the cloud, and that of the folder above. */
  fid: string
  bid: string
  name: string
  size: number
  path: string
  /** The names of the folders above, joined by "/". */
  parentNamePath: string
  /** Their ids in the cloud, joined by commas. */
  parentPath: string
  extension: string
  navigation: string
  fileType?: ScannedEntry['fileType']
  finishTime?: number
  /** `bindInfo` as JSON. */
  bind: string
  bindInfo: TransferBindInfo
  state: string
  tenantId: string
  /** Extensions that are uploaded, joined by ";". */
  watchFiles: string
  transferMessage: string
  deleted?: number
}

type Binding = Pick<TransferBindInfo, 'conflictPolicy' | 'rootFid' | 'yorgId'>
type Entry = ScannedEntry & Partial<Omit<FileSyncRecord, keyof ScannedEntry>>

const allFiles = '全部文件'

function syncRecord(entry: Entry, { conflictPolicy, rootFid, yorgId }: Binding): FileSyncRecord {
  const { children: _, relativePath: __, ...known } = entry
  const bindInfo: TransferBindInfo = {
    sourceType: SourceType.SYNC,
    conflictPolicy,
    directBucket: true,
    rootFid,
    yorgId,
    authId: deploymentSettings.libraryAuthId,
  }
  return {
    ...known,
    bindInfo,
    bind: JSON.stringify(bindInfo),
    state: entry.state ?? TransferState.SUSPENDING,
    size: entry.size ?? 0,
    pid: entry.pid ?? '',
    bid: entry.bid ?? '',
    fid: entry.fid ?? '',
    navigation: entry.navigation ?? '',
    watchFiles: entry.watchFiles ?? '',
    parentNamePath: entry.parentNamePath ?? '',
    parentPath: entry.parentPath ?? '',
    transferMessage: entry.transferMessage ?? '',
    tenantId: vuexBridge.getTenantId() ?? '',
  }
}

/** The records of chosen folders; what lies in a folder comes before it. */
export function flattenSyncRecords(entries: readonly Entry[], binding: Binding): FileSyncRecord[] {
  const watchFiles = entries[0]?.watchFiles ?? ''
  const watched = new Set(watchFiles.toLowerCase().split(';'))
  const isWatched = ({ fileType, extension }: Entry) =>
    fileType === TransferFileType.FOLDER ||
    !watchFiles ||
    watchFiles === allFiles ||
    watched.has(extension.toLowerCase())
  const flatten = (list: readonly Entry[]): FileSyncRecord[] =>
    list.flatMap(entry => [
      ...flatten(entry.children ?? []),
      ...(isWatched(entry) ? [syncRecord(entry, binding)] : []),
    ])
  return flatten(entries)
}

/** What a record takes from the folder above it. */
const belowOf = (parent: FileSyncRecord) => ({
  pid: parent.fileId,
  bid: parent.fid,
  rootId: parent.rootId,
  parentPath: joined(parent.parentPath, parent.fid, ',') ?? '',
  parentNamePath: joined(parent.parentNamePath, parent.name, '/') ?? '',
})

/** The record of something new in a synchronised folder. Nothing when it cannot be read. */
export async function buildSyncRecordForPath(
  path: string,
  parent: FileSyncRecord,
): Promise<FileSyncRecord | undefined> {
  const [entry] = await scanLocalPaths([{ path }], { deep: false })
  if (!entry?.fileType) return
  return syncRecord({ ...entry, ...belowOf(parent), state: TransferState.SUSPENDING }, parent.bindInfo)
}

/** Gives new entries their places among the known records. Those without a known folder stay as they are. */
export function attachSyncParents<Found extends Pick<FileSyncRecord, 'path'>>(
  entries: readonly Found[],
  known: readonly FileSyncRecord[],
  tops: Readonly<Record<string, FileSyncRecord>>,
): (Found & Partial<FileSyncRecord>)[] {
  const byPath = new Map(known.map(record => [record.path, record]))
  return entries.map(entry => {
    const parent = byPath.get(entry.path.slice(0, entry.path.lastIndexOf(separator)))
    if (!parent) return entry
    const { bindInfo, bind } = parent
    return { ...entry, ...belowOf(parent), bindInfo, bind, watchFiles: tops[parent.rootId]?.watchFiles ?? '' }
  })
}

type Node = Pick<FileTransferTask, 'fileId' | 'pid' | 'size' | 'fileType'> & Partial<FileTransferTask>

/** Sorts trees by what is to be done: files to move, folders with content, and what is empty. */
export function classifyTransferTree<Task extends Node>(records: readonly Task[], roots: readonly Task[]) {
  const found = {
    validFileList: [] as Task[],
    validFolderList: [] as Task[],
    emptyFileList: [] as Task[],
    lastLevelFolderList: [] as Task[],
    emptyFolderList: [] as Task[],
  }
  const children = new Map<string, Task[]>()
  for (const task of records) {
    const siblings = children.get(task.pid ?? '')
    if (siblings) siblings.push(task)
    else children.set(task.pid ?? '', [task])
  }
  const seen = new Set<string>()
  const done = { percent: 1, state: TransferState.COMPLETE }
  const sort = (task: Task) => {
    const isMoved = task.size > 0
    if (task.fileType !== TransferFileType.FOLDER) {
      const list = isMoved || task.transferType === TransferType.DOWNLOAD ? 'validFileList' : 'emptyFileList'
      found[list].push(task)
    } else if (!children.has(task.fileId)) {
      const made = { ...task, ...done, folderStatus: FolderStatus.COMPLETE }
      found.lastLevelFolderList.push(made)
      found.emptyFolderList.push(made)
    } else if (isMoved) found.validFolderList.push(task)
    else found.emptyFolderList.push({ ...task, ...done })
  }
  const visit = (task: Task) => {
    if (seen.has(task.fileId)) return
    seen.add(task.fileId)
    sort(task)
    for (const child of children.get(task.fileId) ?? []) visit(child)
  }
  roots.forEach(visit)
  return found
}
