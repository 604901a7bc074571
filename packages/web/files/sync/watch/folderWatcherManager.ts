import { logger } from '#common/logger'
import type { FileSyncRecord } from '../records'
import { scanPaths } from '../scanFolder'
import { folderOf } from '../store'
import { type FolderEvent, FolderWatcher, type WatcherTools } from './folderWatcher'

type WatchedRoot = Pick<FileSyncRecord, 'path' | 'watchFiles' | 'deleted'>
type OnEvent = (type: FolderEvent['type'], event: FolderEvent) => unknown

/** The watchers of all synchronised folders. */
export class FolderWatcherManager {
  private readonly watchers = new Map<string, FolderWatcher>()
  private onEventCallback: OnEvent | undefined

  constructor(private readonly tools: WatcherTools) {}

  setOnEventCallback(fn: OnEvent) {
    if (typeof fn !== 'function') throw new Error('事件回调函数必须是一个函数。')
    this.onEventCallback = fn
  }

  isWatching = ({ path }: Pick<WatchedRoot, 'path'>) => this.watchers.has(path)

  async startWatching(items: WatchedRoot | readonly WatchedRoot[]) {
    for (const item of [items].flat() as WatchedRoot[]) await this.startOne(item)
  }

  private async startOne({ path, watchFiles, deleted }: WatchedRoot) {
    const tell = this.onEventCallback
    const extra = { path }
    if (this.watchers.has(path)) return logger.info({ message: '文件夹已在监控中', extra })
    if (!tell) return logger.error({ message: '请先设置事件回调函数，再启动监控', extra })
    if (deleted) return logger.info({ message: '文件已被删除', extra })
    const [root] = await scanPaths([path])
    if (this.watchers.has(path)) return
    if (root!.kind === 'none') return logger.info({ message: '文件路径不存在，无法启动监控', extra })

    const relay = (event: Omit<FolderEvent, 'sourcePath' | 'parentPath'>) =>
      void tell(event.type, { ...event, sourcePath: path, parentPath: folderOf(event.path) })
    const watcher = new FolderWatcher(path, watchFiles, relay, this.tools)
    this.watchers.set(path, watcher)
    try {
      await watcher.start()
    } catch (error) {
      this.watchers.delete(path)
      logger.error({ message: '无法启动监控', extra: { path, error } })
    }
  }

  async stopWatching({ path }: Pick<WatchedRoot, 'path'>) {
    const watcher = this.watchers.get(path)
    if (!watcher) return logger.info({ message: '文件夹未在监控中', extra: { path } })
    this.watchers.delete(path)
    await watcher.stop()
  }

  async stopAllWatching() {
    const all = [...this.watchers.values()]
    this.watchers.clear()
    await Promise.all(all.map(watcher => watcher.stop()))
    logger.info({ message: '所有监控已停止' })
  }
}
