import { computed, onScopeDispose, reactive, ref, type Ref } from 'vue'
import { logger } from '#common/logger'
import { askShell, bridge, hearShell } from '#common/shell'
import { lang } from '#common/language'
import { confirm, Toast } from '#web/base'
import { mayEnd, type ProcessRow } from './processRow'

const rowPause = 5000
const allPause = 30_000
const doubleClickPause = 2000

interface Detail {
  name: string
  content: unknown
  size?: unknown
}

/** Keys that rest for a while after they were used. Processes without a page share one. */
function useRests() {
  const resting = reactive(new Set<number>())
  const timers = new Set<ReturnType<typeof setTimeout>>()
  onScopeDispose(() => timers.forEach(clearTimeout))
  return {
    has: (key = 0) => resting.has(key),
    start(key = 0, duration = rowPause) {
      resting.add(key)
      timers.add(setTimeout(() => resting.delete(key), duration))
    },
  }
}

async function tell(action: Promise<unknown>, failure: string) {
  try {
    await action
    return true
  } catch (error) {
    logger.error({ message: failure, extra: { error } })
    Toast({ message: lang(failure), type: 'fail' })
    return false
  }
}

/** What one can do to the processes of the list. */
export function useProcessTools(rows: Ref<ProcessRow[]>) {
  const selectedPid = ref(-1)
  const selected = computed(() => rows.value.find(({ pid }) => pid === selectedPid.value))
  const canEnd = computed(() => mayEnd(selected.value))

  /** What the page of a row says of itself. */
  const details = ref<Detail[]>([])
  let askedPid = -1
  const stopHearing = hearShell({
    'taskManager.getDetailInfoDone': found => {
      if (askedPid === selectedPid.value) details.value = found
    },
  })
  onScopeDispose(stopHearing)
  function select({ pid }: ProcessRow) {
    selectedPid.value = pid
    askedPid = -1
    details.value = []
  }
  function askDetails({ pid, webContentsId }: ProcessRow) {
    if (!webContentsId) return
    askedPid = pid
    const { browserInfo, sendTo } = bridge()!
    sendTo(webContentsId, 'taskManager.getDetailInfo', browserInfo.webContentsId)
  }

  const doubleClicks = new Map<number, number>()
  /** Twice in a short time: once is easily done by mistake. */
  function toggleTools({ pid, webContentsId }: ProcessRow) {
    const isSecond = performance.now() - (doubleClicks.get(pid) ?? -Infinity) < doubleClickPause
    if (!isSecond) doubleClicks.set(pid, performance.now())
    else if (webContentsId) bridge()?.send('browser.toggleDevTools', webContentsId)
  }

  const snapshots = useRests()
  const takeSnapshot = (row: ProcessRow) => {
    snapshots.start(row.webContentsId)
    const { webContentsId, title, pid } = row
    void tell(askShell('browser.takeHeapSnapshot', { webContentsId, title, pid }), '生成内存快照失败')
  }

  const cleanups = useRests()
  const isCleaningAll = useRests()
  function clean({ webContentsId }: ProcessRow) {
    if (webContentsId) bridge()?.diagnostor.garbageCollect(webContentsId)
    askShell('browser.garbageCollect', webContentsId).catch(() => {})
  }
  const cleanRow = (row: ProcessRow) => {
    cleanups.start(row.webContentsId)
    clean(row)
  }
  const cleanAll = () => {
    isCleaningAll.start(0, allPause)
    rows.value.forEach(clean)
  }

  const endProcess = () =>
    selected.value && void tell(askShell('browser.kill', selected.value.pid), '结束进程失败')

  const isRecording = ref(false)
  /** The shell has yet to begin or to end it. */
  const isSwitching = ref(false)
  async function switchRecording() {
    if (!isRecording.value) {
      isRecording.value = await tell(askShell('browser.startProfiling'), '开始录制失败')
      return
    }
    const saved = tell(askShell('browser.stopProfiling'), '保存录制失败')
    isRecording.value = false
    confirm({ message: '录制完成，正在保存中，请稍后到下载文件夹查看！', noCancel: true })
    await saved
  }
  /** The second half of a double click means nothing of its own. */
  async function toggleRecording({ detail }: Pick<MouseEvent, 'detail'>) {
    if (isSwitching.value || detail > 1) return
    isSwitching.value = true
    await switchRecording()
    isSwitching.value = false
  }

  return {
    selectedPid,
    canEnd,
    details,
    select,
    askDetails,
    toggleTools,
    takeSnapshot,
    isSnapshotTaken: (row: ProcessRow) => snapshots.has(row.webContentsId),
    cleanRow,
    isCleaned: (row: ProcessRow) => cleanups.has(row.webContentsId) || isCleaningAll.has(),
    cleanAll,
    isCleaningAll: () => isCleaningAll.has(),
    endProcess,
    isRecording,
    isSwitching,
    toggleRecording,
  }
}
