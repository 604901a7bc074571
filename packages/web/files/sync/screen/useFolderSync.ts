import { computed, onActivated, onBeforeUnmount, onDeactivated, shallowRef } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import { ServiceCode } from '#common/constants'
import { type Fields, numberIn, textOf } from '#common/json'
import { lang } from '#common/language'
import { pageActions } from '#common/pageActions'
import { isServiceNotInNav } from '#common/servicesInNav'
import { askShell } from '#common/shell'
import { TransferState } from '#common/transfer'
import { vuexBridge } from '#common/vuexBridge'
import { isError, serviceApi } from '#http'
import { Toast, confirm, useBusEvents, useCommonStore } from '#web/base'
import type { FolderSync } from '../folderSync'
import type { FileSyncRecord } from '../records'
import { type OpenList, holdFolderSync } from '../runningSync'
import type { SyncResult, SyncSetting } from './setting'

const { SUSPENDING, WAITING, UPLOADING, EXCEPTION } = TransferState

/** The page of the synchronisation, which runs on while others are shown. */
export function useFolderSync(openList: () => OpenList | undefined) {
  const common = useCommonStore()
  const route = useRoute()
  const router = useRouter()
  const { roots, current, whenReady, hearWith, release } = holdFolderSync()
  const setting = shallowRef<SyncSetting>()
  /** The setting that the library asked for: who gives it up goes back there. */
  let asked: SyncSetting | undefined

  hearWith(openList)
  onBeforeUnmount(release)
  useBusEvents({ onSpaceChanged: () => void (setting.value = undefined) })
  onActivated(async () => {
    const { query } = route
    if (!textOf(query.targetBid)) return
    const request = { ...query } as Fields
    await router.replace({ path: route.path })
    await whenReady()
    openFor(request)
    asked = setting.value
  })
  onDeactivated(() => (asked = undefined))

  function hasRoom() {
    const refusal = current().whyFull()
    if (refusal) Toast(refusal)
    return !refusal
  }

  /** The library asks for one of its folders. */
  function openFor({ targetBid, navigation, targetDataFrom, targetYorgId }: Fields) {
    const bid = textOf(targetBid)
    const known = current().rootOfCloudFolder(bid)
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

  const isAsked = () => asked !== undefined && setting.value === asked

  async function closeSetting() {
    const leadsBack = isAsked()
    setting.value = undefined
    if (leadsBack) await router.replace('/main/library')
  }

  async function confirmSetting({ fileId, ...choice }: SyncResult) {
    const leadsBack = isAsked()
    setting.value = undefined
    if (fileId) return current().edit(fileId, choice)
    const engine = current()
    const refusal = await engine.create(choice)
    if (!refusal) return
    Toast(refusal)
    if (engine !== current() || setting.value) return
    // what was chosen is there for the next try
    setting.value = choice
    if (leadsBack) asked = choice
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
    current()
      .roots()
      .filter(({ fileId }) => shown.some(each => each.fileId === fileId))

  /** One whose folder has gone, here or in the library, cannot go on. */
  const isAnyIn = (...states: string[]) =>
    roots.value.some(({ state, deleted }) => !deleted && states.includes(state))
  return {
    roots,
    setting,
    canStart: computed(() => common.onLine && isAnyIn(SUSPENDING, EXCEPTION)),
    canPause: computed(() => isAnyIn(UPLOADING, WAITING)),

    handleCreateSyncFolder: () => void (hasRoom() && (setting.value = {})),
    edit,
    closeSetting,
    confirmSetting,
    openLibraryView,
    openFolder,
    start: (chosen: readonly FileSyncRecord[]) =>
      chosen.length ? current().start(own(chosen)) : current().startAll(),
    pause: (chosen: readonly FileSyncRecord[]) =>
      chosen.length ? current().pause(own(chosen)) : current().pauseAll(),
    changeStatus(root: FileSyncRecord) {
      if (!common.onLine) return void Toast(lang('网络错误,请检查网络设置'))
      const isRunning = root.state === UPLOADING || root.state === WAITING
      return isRunning ? current().pause(own([root])) : current().start(own([root]))
    },
    showDeleteWarn: (root: FileSyncRecord) =>
      void confirm({
        message: lang('确认删除同步任务？'),
        success: () => void own([root]).forEach(each => void current().remove(each)),
      }),

    startFile: (fileId: string) => current().startFile(fileId),
    stopFile: (fileId: string) => current().stopFile(fileId),
    retry: (fileId: string, isForced: boolean) => current().retry(fileId, isForced),
    decide: (...choice: Parameters<FolderSync['decide']>) => current().decide(...choice),
    cancel: (fileId: string) => current().cancel(fileId),
  }
}
