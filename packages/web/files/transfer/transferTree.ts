import {
  FolderStatus,
  type LiveTransfer,
  SourceType,
  TransferFileType,
  TransferState,
  TransferType,
} from '#common/transfer'

const { WAITING, DOWNLOADING, UPLOADING, COMPLETE, SUSPENDING, EXCEPTION } = TransferState

type Task = Readonly<LiveTransfer>

export const isRunning = ({ state }: Pick<Task, 'state'>) =>
  state === WAITING || state === DOWNLOADING || state === UPLOADING
export const isFolder = ({ fileType }: Pick<Task, 'fileType'>) => fileType === TransferFileType.FOLDER
export const isDownload = ({ transferType }: Pick<Task, 'transferType'>) =>
  transferType === TransferType.DOWNLOAD
export const isOfLibrary = ({ bindInfo }: Task) => bindInfo.sourceType === SourceType.LIBRARY

/** Others can only be deleted, or tried again after a failure. */
export const canPause = (task: Task) =>
  isOfLibrary(task) && (isDownload(task) || task.bindInfo.directBucket === true)

const isOpen = ({ state, folderStatus }: Task) => state !== COMPLETE && folderStatus !== FolderStatus.COMPLETE

/** A folder of which a part has come is both: finished, and still open. */
const isFinished = ({ state, folderStatus }: Task) =>
  state === COMPLETE || folderStatus === FolderStatus.COMPLETE || folderStatus === FolderStatus.PART_COMPLETE

/** What a folder shows of the states in it: the first of these that occurs. */
const shownStates = [WAITING, SUSPENDING, EXCEPTION]

/** The one record of each transfer that is known, in its lists and folders. After a change of its state, `place` it. */
export class TransferTree {
  readonly taskMap = new Map<string, LiveTransfer>()
  readonly uploadList = new Set<LiveTransfer>()
  readonly downloadList = new Set<LiveTransfer>()
  readonly finishList = new Set<LiveTransfer>()
  private readonly childFileMap = new Map<string, Set<LiveTransfer>>()
  /** What in each folder is not finished yet. */
  private readonly openChildren = new Map<string, Set<LiveTransfer>>()

  place(task: LiveTransfer) {
    this.taskMap.set(task.fileId, task)
    const open = isOpen(task)
    const listed = (list: Set<LiveTransfer>, belongs: boolean) =>
      void (belongs ? list.add(task) : list.delete(task))
    listed(isDownload(task) ? this.downloadList : this.uploadList, open)
    listed(this.finishList, isFinished(task))
    if (!task.pid) return
    listed(siblings(this.childFileMap, task.pid), true)
    listed(siblings(this.openChildren, task.pid), open)
  }

  forget(task: LiveTransfer) {
    this.taskMap.delete(task.fileId)
    for (const list of [this.uploadList, this.downloadList, this.finishList]) list.delete(task)
    for (const children of [this.childFileMap, this.openChildren]) children.get(task.pid ?? '')?.delete(task)
  }

  clear() {
    for (const known of [this.taskMap, this.childFileMap, this.openChildren]) known.clear()
    for (const list of [this.uploadList, this.downloadList, this.finishList]) list.clear()
  }

  listOf(menu: number): ReadonlySet<LiveTransfer> {
    if (menu === TransferType.FINISHED) return this.finishList
    return menu === TransferType.DOWNLOAD ? this.downloadList : this.uploadList
  }

  /** What a list shows of a folder; without one, what lies in none. */
  level(menu: number, pid = '') {
    return [...this.listOf(menu)].filter(task => (task.pid ?? '') === pid)
  }

  /** The folders above, the nearest first. */
  *above({ pid }: Task) {
    for (let folder = this.taskMap.get(pid ?? ''); folder; folder = this.taskMap.get(folder.pid ?? '')) {
      yield folder
    }
  }

  rootOf = (task: LiveTransfer) => [...this.above(task)].at(-1) ?? task

  hasOpen = ({ fileId }: Task) => Boolean(this.openChildren.get(fileId)?.size)

  /** Nothing has to be moved for it: it is only made. */
  isEmptyFolder = (task: Task) => isFolder(task) && !this.hasOpen(task)

  /** These and all below them that is not finished, folders before what lies in them. */
  openBelow = (tasks: Iterable<LiveTransfer>) => [...this.walk(tasks, this.openChildren)].filter(isOpen)

  /** These and all that is known below them. */
  allBelow = (tasks: Iterable<LiveTransfer>) => [...this.walk(tasks, this.childFileMap)];

  private *walk(tasks: Iterable<LiveTransfer>, children: ReadonlyMap<string, Set<LiveTransfer>>) {
    const found = new Set(tasks)
    // a set that grows while it is walked goes on with what is new
    for (const task of found) {
      yield task
      for (const child of children.get(task.fileId) ?? []) found.add(child)
    }
  }

  /** Where downloads are on their way to. */
  awaitedPaths = () => new Set([...this.downloadList].filter(isRunning).map(({ path }) => path))

  /** Whether bytes are moved for it, or wait for their turn. */
  hasRunningFile(task: LiveTransfer): boolean {
    if (!isFolder(task)) return isRunning(task)
    for (const child of this.openChildren.get(task.fileId) ?? []) if (this.hasRunningFile(child)) return true
    return false
  }

  /** What a folder shows, by what is still to come in it. Nothing when that says nothing. */
  getChildStatus(folder: Task): string | undefined {
    const states = new Set<string | undefined>()
    for (const { state } of this.openChildren.get(folder.fileId) ?? []) {
      if (state === DOWNLOADING || state === UPLOADING) return isDownload(folder) ? DOWNLOADING : UPLOADING
      states.add(state)
    }
    return shownStates.find(state => states.has(state))
  }
}

function siblings(children: Map<string, Set<LiveTransfer>>, pid: string) {
  const known = children.get(pid)
  if (known) return known
  const own = new Set<LiveTransfer>()
  children.set(pid, own)
  return own
}
