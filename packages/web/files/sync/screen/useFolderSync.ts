import { computed, onActivated, onBeforeUnmount, onDeactivated, onMounted, shallowRef, watch } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import { attempt } from '#common/attempt'
import { throttleCall } from '#common/calls'
import { systemClock } from '#common/clock'
import { ServiceCode } from '#common/constants'
import { type Fields, numberIn, textOf } from '#common/json'
import { lang } from '#common/language'
import { logger } from '#common/logger'
import { pageActions } from '#common/pageActions'
import { isServiceNotInNav } from '#common/servicesInNav'
import { askShell, hearShell } from '#common/shell'
import { TransferState } from '#common/transfer'
import { vuexBridge } from '#common/vuexBridge'
import { isError, serviceApi } from '#http'
import { Toast, confirm, useBusEvents, useCommonStore, useMainStore } from '#web/base'
import { FolderSync, type SyncTools, mostRoots } from '../folderSync'
import { type FileSyncRecord } from '../records'
import { type SyncListener } from '../store'
import { type SyncResult, type SyncSetting } from './setting'

const { SUSPENDING, WAITING, UPLOADING, EXCEPTION } = TransferState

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

/** The synchronisation of the page: it begins with the page's first visit and runs on while others are shown. */
export function useFolderSync(openList: () => OpenList | undefined) {
  const common = useCommonStore()
  const main = useMainStore()
  const route = useRoute()
  const router = useRouter()

  const roots = shallowRef<FileSyncRecord[]>([])
  const setting = shallowRef<SyncSetting>()

  const show = throttleCall(() => {
    roots.value = sync.roots().map(root => ({ ...root }))
    main.update_sync_data({ ...main.syncData, errorCount: sync.errorCount() })
  }, pageTime)

  const create = () =>
    new FolderSync(
      {
        onRoots: show,
        onRecord: record => {
          openList()?.onRecord(record)
          show()
        },
        onDropped: root => openList()?.onDropped(root),
        onRootGone: root => openList()?.onRootGone(root),
      },
      { clock: systemClock, watch: watchByShell, isOnline: () => common.onLine },
    )

  let sync = create()
  /** The last tenant's has to end before the next one begins. */
  let ending: Promise<unknown> = Promise.resolve()
  let hasSpaceChanged = false
  let isShown = false
  let isReady: Promise<unknown> = Promise.resolve()

  /** Ends when the folders are known; their comparison with the disk goes on. */
  const begin = (starts: boolean) =>
    attempt('文件同步启动', async () => {
      const own = sync
      await ending
      if (own !== sync) return
      await own.load()
      void attempt('文件同步启动', () => own.begin({ starts }))
    })

  useBusEvents({
    onSpaceChanged() {
      logger.info({ message: '空间变化，同步任务重新加载数据' })
      ending = Promise.all([ending, sync.end()])
      sync = create()
      setting.value = undefined
      show()
      if (isShown) isReady = begin(false)
      else hasSpaceChanged = true
    },
  })

  onMounted(() => (isReady = begin(true)))
  onDeactivated(() => void (isShown = false))
  onActivated(async () => {
    isShown = true
    if (hasSpaceChanged) {
      hasSpaceChanged = false
      isReady = begin(false)
    }
    const { query } = route
    if (!textOf(query.targetBid)) return
    const request = { ...query } as Fields
    await router.replace({ path: route.path })
    await isReady
    openFor(request)
  })
  onBeforeUnmount(() => {
    logger.info({ message: '销毁传输列表组件' })
    void sync.end()
  })
  watch(
    () => common.onLine,
    isOnline => void attempt('恢复文件同步', () => sync.setOnline(isOnline)),
  )

  const hasRoom = () => sync.roots().length < mostRoots || void Toast(lang('最多只能同步10个文件夹'))

  /** The library asks for one of its folders. */
  function openFor({ targetBid, navigation, targetDataFrom, targetYorgId }: Fields) {
    const bid = textOf(targetBid)
    const known = sync.rootOfCloudFolder(bid)
    if (known) return edit(known)
    if (!hasRoom()) return
    const names = [navigation].flat().map(textOf).filter(Boolean)
    setting.value = {
      library: {
        bid,
        navigation: names.join('/'),
        dataFrom: numberIn(targetDataFrom),
        yorgId: textOf(targetYorgId) || undefined,
      },
    }
  }

  function edit({ fileId, fid, bid, path, navigation, watchFiles, bindInfo }: FileSyncRecord) {
    const { conflictPolicy = '', yorgId } = bindInfo
    setting.value = {
      fileId,
      path,
      watchFiles,
      conflictPolicy,
      // the top of a library has no id of its own
      library: { bid: bid === '0' ? fid : bid, navigation, yorgId: textOf(yorgId) || undefined },
    }
  }

  async function confirmSetting({ fileId, ...choice }: SyncResult) {
    setting.value = undefined
    if (fileId) return sync.edit(fileId, choice)
    const asked = sync
    const refusal = await asked.create(choice)
    if (!refusal) return
    Toast(refusal)
    // what was chosen is there for the next try
    if (asked === sync) setting.value ??= choice
  }

  async function openLibraryView(fid: string) {
    const reply = await serviceApi.file.getLibraryViewByFid({ fid, tenantId: vuexBridge.getTenantId() ?? '' })
    if (isError(reply)) return void Toast(reply.response.message)
    const { webUrl: url } = reply
    if (isServiceNotInNav(ServiceCode.LIBRARY)) await pageActions.openLink({ url })
    else await router.push({ path: '/main/library', query: { url } })
  }

  async function openFolder({ path }: Pick<FileSyncRecord, 'path'>) {
    if (await askShell('fs-exists', path)) await askShell('shell-showItemInFolder', { fullPath: path })
    else Toast(lang('文件已被移除或损坏，请重新下载！'))
  }

  /** Roots are shown as copies. */
  const own = (shown: readonly FileSyncRecord[]) =>
    sync.roots().filter(({ fileId }) => shown.some(each => each.fileId === fileId))

  const isAnyIn = (...states: string[]) => roots.value.some(({ state }) => states.includes(state))
  return {
    roots,
    setting,
    canStart: computed(() => common.onLine && isAnyIn(SUSPENDING, EXCEPTION)),
    canPause: computed(() => isAnyIn(UPLOADING, WAITING)),

    handleCreateSyncFolder: () => void (hasRoom() && (setting.value = {})),
    edit,
    confirmSetting,
    openLibraryView,
    openFolder,
    start: (chosen: readonly FileSyncRecord[]) => (chosen.length ? sync.start(own(chosen)) : sync.startAll()),
    pause: (chosen: readonly FileSyncRecord[]) => (chosen.length ? sync.pause(own(chosen)) : sync.pauseAll()),
    changeStatus(root: FileSyncRecord) {
      if (!common.onLine) return void Toast(lang('网络错误,请检查网络设置'))
      const isRunning = root.state === UPLOADING || root.state === WAITING
      return isRunning ? sync.pause(own([root])) : sync.start(own([root]))
    },
    showDeleteWarn: (root: FileSyncRecord) =>
      void confirm({
        message: lang('确认删除同步任务？'),
        success: () => void own([root]).forEach(each => void sync.remove(each)),
      }),

    startFile: (fileId: string) => sync.startFile(fileId),
    stopFile: (fileId: string) => sync.stopFile(fileId),
    retry: (fileId: string, isForced: boolean) => sync.retry(fileId, isForced),
    decide: (...choice: Parameters<FolderSync['decide']>) => sync.decide(...choice),
    cancel: (fileId: string) => sync.cancel(fileId),
  }
}
