/*
 * Keeps one window's download list in a ref and brings it together with the stored list that all
 * windows write. Reports pass isWanted, enter the ref through record() and reach the store by
 * write(): directly for an end or a removal, throttled for progress. The sets own and removed
 * steer merge(): own records win over the store, removed ids stay out, and no id is in both. At
 * the start the shell is asked about running downloads that this window has not heard of.
 */
import { computed, onScopeDispose, ref } from 'vue'
import type { DownloadRecord } from '#common/browserDownloads'
import { throttleCall } from '#common/calls'
import { logger } from '#common/logger'
import { askShell } from '#common/shell'
import type { DownloadItem } from '#constant/records'
import { adoptSharedList, merge, ownKey, put, readDownloads, writeDownloads } from './downloadList'

const writePause = 500

const failed = (message: string) => (error: unknown) => logger.error({ message, extra: { error } })

/** The downloads of the browser's windows, kept over restarts. */
export function useDownloadList() {
  // Has to come before the first read, or an adopted list would be missing from the ref.
  adoptSharedList()
  const downloads = ref<DownloadRecord[]>(readDownloads())
  const activeDownloadCount = computed(
    () => downloads.value.filter(({ state }) => state === 'progressing').length,
  )
  /** Downloads that this window has heard of, and those that the user took from the list. */
  const own = new Set<string>()
  // Ids stay here as long as the window lives, since a removed download may go on reporting.
  const removed = new Set<string>()

  function write() {
    // Reads the store anew before writing, or records that another window has added since would be
    // overwritten.
    downloads.value = merge(downloads.value, readDownloads(), { own, removed })
    writeDownloads(downloads.value)
  }
  const writeSoon = throttleCall(write, writePause)

  function record(item: DownloadRecord) {
    // Without this, merge() would take a record not yet stored for one removed elsewhere, and drop
    // it.
    own.add(item.id)
    downloads.value = put(downloads.value, item)
  }
  const isWanted = (item: DownloadItem | undefined) => !!item?.id && !removed.has(item.id)

  function recordDownloadProgress(item: DownloadItem) {
    if (!isWanted(item)) return
    record({ ...item, state: 'progressing' })
    writeSoon()
  }
  function recordEnd(item: DownloadItem) {
    const isComplete = item.state === 'completed'
    // A total of 0 leaves the received count as it is; 99 of 100 becomes 100.
    record({
      ...item,
      received: isComplete ? item.total || item.received : item.received,
      exists: isComplete,
    })
  }
  function recordDownloadDone(item: DownloadItem) {
    if (!isWanted(item)) return
    recordEnd(item)
    write()
  }

  /** The downloads themselves go on. */
  function remove(ids: readonly string[]) {
    for (const id of ids) {
      own.delete(id)
      removed.add(id)
    }
    downloads.value = downloads.value.filter(({ id }) => !ids.includes(id))
    write()
  }

  /** Their window may have closed since. The shell knows what has become of them; those of an earlier run never ended. */
  async function followLostDownloads() {
    const lost = downloads.value.filter(({ id, state }) => state === 'progressing' && !own.has(id))
    if (!lost.length) return
    const ids = lost.map(({ id }) => id)
    const known = await askShell('browser.getDownloads', ids).catch(failed('查询下载状态失败'))
    if (!known) return
    for (const item of lost) {
      const now = known.find(({ id }) => id === item.id) ?? { ...item, state: 'interrupted' as const }
      // Checked again because the user may have removed it, or a report may have come, during the
      // wait.
      if (now.state !== 'progressing' && isWanted(now) && !own.has(now.id)) recordEnd(now)
    }
    write()
  }
  void followLostDownloads()

  async function refreshDownloadExistence() {
    const paths = downloads.value.flatMap(({ state, savePath }) =>
      state === 'completed' && savePath ? [savePath] : [],
    )
    if (!paths.length) return
    const answer = await askShell('browser.checkDownloadFilesExist', paths).catch(failed('检查下载文件失败'))
    // Goes over the present list, which may have been replaced during the wait; paths without an
    // answer keep their state.
    for (const item of downloads.value) {
      const exists = item.state === 'completed' ? answer?.[item.savePath] : undefined
      if (exists !== undefined) item.exists = exists
    }
  }

  function onStorage({ key, oldValue, newValue }: StorageEvent) {
    if (key !== ownKey()) return
    const parse = (text: string | null) => readDownloads(JSON.parse(text || '[]'))
    const now = parse(newValue)
    const left = new Set(now.map(({ id }) => id))
    for (const { id } of parse(oldValue)) {
      if (left.has(id)) continue
      // merge() keeps own records whatever the store says, so the id must leave this set first.
      own.delete(id)
      removed.add(id)
    }
    downloads.value = merge(downloads.value, now, { own, removed })
  }
  addEventListener('storage', onStorage)
  onScopeDispose(() => removeEventListener('storage', onStorage))

  return {
    downloads,
    activeDownloadCount,
    recordDownloadProgress,
    recordDownloadDone,
    remove,
    followLostDownloads,
    refreshDownloadExistence,
  }
}
