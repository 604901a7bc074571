import { effectScope, shallowRef, watch } from 'vue'
import { attempt } from '#common/attempt'
import { throttleCall } from '#common/calls'
import { systemClock } from '#common/clock'
import { $eventbus } from '#common/eventbus'
import { growingPause } from '#common/growingPause'
import { logger } from '#common/logger'
import { askShell, hearShell } from '#common/shell'
import { useCommonStore, useMainStore } from '#web/base'
import { FolderSync, type SyncTools } from './folderSync'
import { tellLostRecords } from './lostRecords'
import type { FileSyncRecord } from './records'
import type { SyncListener } from './store'

const watchByShell: SyncTools['watch'] = async (folder, onChange) => {
  const id = crypto.randomUUID()
  const endHearing = hearShell({
    'fs-watch-change': change => void (change.id === id && onChange(change)),
  })
  await askShell('fs-watch', id, folder)
  return async () => {
    endHearing()
    await askShell('fs-watch-stop', id)
  }
}

/** What the list of a folder's files hears while it is open. */
export type OpenList = Omit<SyncListener, 'onRoots'>

const pageTime = 200

function run() {
  const common = useCommonStore()
  const main = useMainStore()
  /** The chosen folders, as copies. */
  const roots = shallowRef<FileSyncRecord[]>([])
  let openList: () => OpenList | undefined = () => undefined
  let sync = create()
  let ending: Promise<unknown> = Promise.resolve()
  let isOver = false
  const isCurrent = (own: FolderSync) => own === sync && !isOver

  const show = throttleCall(() => {
    roots.value = sync.roots().map(root => ({ ...root }))
    main.update_sync_data({ ...main.syncData, errorCount: sync.errorCount() })
  }, pageTime)

  function create() {
    return new FolderSync(
      {
        onRoots: () => show(),
        onRecord(record) {
          openList()?.onRecord(record)
          show()
        },
        onDropped: root => openList()?.onDropped(root),
        onRootGone: root => openList()?.onRootGone(root),
      },
      { clock: systemClock, watch: watchByShell, isOnline: () => common.onLine },
    )
  }

  /**
   * What cannot be read now can be read a little later: a damaged file has given way to a new one by then. Answers with
   * whether records were lost with it.
   */
  async function load(own: FolderSync) {
    const pause = growingPause(500, 60_000)
    while (isCurrent(own)) {
      try {
        await own.load()
        return await tellLostRecords()
      } catch (error) {
        logger.error({ message: '同步记录读取失败', extra: { error } })
        await new Promise<void>(done => void systemClock.after(pause.next(), done))
      }
    }
  }

  /** Ends when the folders are known; their comparison with the disk goes on. */
  const begin = () =>
    attempt('文件同步启动', async () => {
      const own = sync
      await ending
      const hasGaps = await load(own)
      if (isCurrent(own)) void attempt('文件同步启动', () => own.begin({ hasGaps }))
    })
  let isReady = begin()

  const scope = effectScope(true)
  scope.run(() =>
    watch(
      () => common.onLine,
      isOnline => void attempt('恢复文件同步', () => sync.setOnline(isOnline)),
    ),
  )
  const endHearing = $eventbus.hear({
    onSpaceChanged() {
      logger.info({ message: '空间变化，同步任务重新加载数据' })
      // the last tenant's has to end before the next one begins
      ending = Promise.all([ending, sync.end()])
      sync = create()
      show()
      isReady = begin()
    },
  })

  return {
    roots,
    current: () => sync,
    /** Ends when the folders are known. */
    whenReady: () => isReady,
    hearWith: (list: typeof openList) => void (openList = list),
    end() {
      logger.info({ message: '销毁传输列表组件' })
      isOver = true
      endHearing()
      scope.stop()
      void sync.end()
    },
  }
}

let running: ReturnType<typeof run> | undefined
let holders = 0

/** The synchronisation of the session: it begins with the first who holds it and ends with the last. */
export function holdFolderSync() {
  const held = (running ??= run())
  holders++
  return {
    ...held,
    release() {
      if (--holders) return
      running = undefined
      held.end()
    },
  }
}
