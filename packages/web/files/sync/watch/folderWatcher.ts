import type { WatchedChange } from '#constant/channels/files'
import { type Clock, repeat } from '#common/clock'
import { logger } from '#common/logger'
import { isWatchedName } from '../records'
import { scanPaths } from '../scanFolder'
import { folderHolds } from '../store'

export interface FolderEvent {
  type: 'add' | 'addDir' | 'change' | 'unlink' | 'unlinkDir' | 'rename' | 'error'
  path: string
  /** The watched folder, and the one in which the item lies. */
  sourcePath: string
  parentPath: string
  /** Of a renamed item. */
  oldPath?: string
  fileType?: 'folder' | 'file'
  message?: string
}
export type OwnEvent = Omit<FolderEvent, 'sourcePath' | 'parentPath'>

export interface WatcherTools {
  clock: Clock
  /** What it answers with ends the watch. */
  watch: (folder: string, onChange: (change: WatchedChange) => void) => Promise<() => Promise<void>>
  /** Where a new item lay before, under another name of the same folder. Nothing when it is really new. */
  oldPathOf: (sourcePath: string, path: string) => Promise<string | undefined>
}

const additionSettles = 1000
const changeSettles = 2000
const removalIsHeld = 30_000
const rootIsChecked = 5000
/** The system watches only so many files, and none that are closed to the user: then the disk itself is asked. */
const blindLook = 600_000

interface HeldRemoval {
  type: 'unlink' | 'unlinkDir'
  cancel: () => void
}

/** Makes of what the system reports of one folder what has happened there. */
export class FolderWatcher {
  private endWatch: (() => Promise<void>) | undefined
  private isStopped = false
  private readonly deletedPaths = new Map<string, HeldRemoval>()
  /** Waits of additions and changes, each file's own. */
  private readonly waits = new Map<string, () => void>()
  private endCheck = () => {}
  private endLook: (() => void) | undefined

  constructor(
    readonly targetPath: string,
    private readonly watchFiles: string,
    private readonly onEvent: (event: OwnEvent) => void,
    private readonly tools: WatcherTools,
  ) {}

  async start() {
    logger.info({ message: '正在监控文件夹', extra: { path: this.targetPath } })
    this.endWatch = await this.tools.watch(this.targetPath, change => this.meet(change))
    if (this.isStopped) return this.endWatch()
    this.endCheck = repeat(this.tools.clock, rootIsChecked, () => void this.checkRoot())
  }

  async stop() {
    if (this.isStopped) return logger.info({ message: '监控已停止或未启动' })
    this.isStopped = true
    this.endCheck()
    this.endLook?.()
    for (const cancel of this.waits.values()) cancel()
    for (const { cancel } of this.deletedPaths.values()) cancel()
    this.deletedPaths.clear()
    await this.endWatch?.()
    logger.info({ message: '已停止监控文件夹', extra: { path: this.targetPath } })
  }

  isWatchFile = (path: string) => isWatchedName(this.watchFiles, path)

  private meet({ kind, path, message }: WatchedChange) {
    if (this.isStopped) return
    if (kind === 'error') {
      logger.error({ message: '监控出错', extra: { path, message } })
      this.endLook ??= repeat(this.tools.clock, blindLook, () =>
        this.onEvent({ type: 'addDir', path: this.targetPath }),
      )
      return this.onEvent({ type: 'error', path, message })
    }
    const isFolder = kind.endsWith('Dir')
    if (!isFolder && !this.isWatchFile(path)) return
    if (kind === 'unlink' || kind === 'unlinkDir') return this.hold(kind, path)
    const isChange = kind === 'change'
    const key = `${isChange ? 'change' : 'add'} ${path}`
    this.waits.get(key)?.()
    const run = () => {
      this.waits.delete(key)
      if (isChange) this.change(path)
      else void this.add(kind, path)
    }
    this.waits.set(key, this.tools.clock.after(isChange ? changeSettles : additionSettles, run))
  }

  /** A removal may turn out to be the first half of a new name. */
  private hold(type: HeldRemoval['type'], path: string) {
    for (const [held, { cancel }] of this.deletedPaths) {
      if (held !== path && folderHolds(held, path)) return
      if (!folderHolds(path, held)) continue
      cancel()
      this.deletedPaths.delete(held)
    }
    const cancel = this.tools.clock.after(removalIsHeld, () => {
      this.deletedPaths.delete(path)
      this.onEvent({ type, path })
    })
    this.deletedPaths.set(path, { type, cancel })
  }

  /** The removal of a folder covers those in it, also when the folder comes back or has another name now. */
  private checkLater(path: string) {
    const key = `check ${path}`
    this.waits.get(key)?.()
    const check = () => {
      this.waits.delete(key)
      this.onEvent({ type: 'unlinkDir', path })
    }
    this.waits.set(key, this.tools.clock.after(removalIsHeld, check))
  }

  private release(path: string) {
    const held = this.deletedPaths.get(path)
    held?.cancel()
    this.deletedPaths.delete(path)
    return held
  }

  private async add(type: 'add' | 'addDir', path: string) {
    const held = this.release(path)
    if (held) {
      if (held.type === 'unlinkDir') this.checkLater(path)
      return this.onEvent({ type, path })
    }
    const oldPath = await this.tools.oldPathOf(this.targetPath, path)
    if (this.isStopped) return
    if (oldPath) {
      // on a busy machine its removal may still be on the way
      this.release(oldPath)
      if (type === 'addDir') this.checkLater(path)
      return this.onEvent({ type: 'rename', fileType: type === 'add' ? 'file' : 'folder', oldPath, path })
    }
    this.onEvent({ type, path })
  }

  private change(path: string) {
    const held = this.release(path)
    if (held) this.hold(held.type, path)
    this.onEvent({ type: 'change', path })
  }

  /** A folder that cannot be reached for a while is still there. */
  private async checkRoot() {
    const [root] = await scanPaths([this.targetPath])
    if (this.isStopped || root!.kind !== 'none' || root!.isUnreadable) return
    this.endCheck()
    this.onEvent({ type: 'unlinkDir', path: this.targetPath })
  }
}
