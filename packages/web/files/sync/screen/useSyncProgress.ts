import { computed, ref } from 'vue'
import { throttleCall } from '#common/calls'
import { attempt } from '#common/attempt'
import { TransferState } from '#common/transfer'
import { DBManager } from '#im/database'
import { usePagedList } from '#web/shared/paging/usePagedList'
import { type FileSyncRecord, isFolder, recordOf } from '../records'

const { SUSPENDING, WAITING, UPLOADING, EXCEPTION, COMPLETE } = TransferState

export const FAILED = 1
const tabs = [
  { name: '进行中', states: [UPLOADING, WAITING, SUSPENDING] },
  { name: '同步异常', states: [EXCEPTION] },
  { name: '同步完成', states: [COMPLETE] },
] as const
const pageSize = 20
const countTime = 300

/** The files of one synchronised folder, as the table has them, page by page. */
export function useSyncProgress(rootId: string) {
  const activeTab = ref(0)
  const counts = ref([0, 0])

  const states = () => tabs[activeTab.value]!.states as readonly string[]
  const belongs = (record: FileSyncRecord) =>
    states().includes(record.state) && (activeTab.value === FAILED || !isFolder(record))

  const list = usePagedList({
    event: '同步记录',
    isQuiet: true,
    shrinks: true,
    ask: async page =>
      (await DBManager.file.getSyncFiles({
        page,
        size: pageSize,
        state: states(),
        rootId,
        ...(activeTab.value === FAILED && { tabName: 'error' }),
      })) ?? [],
    read: rows => rows.map(recordOf),
    keyOf: ({ fileId }) => fileId,
    isMore: rows => rows.length === pageSize,
  })
  const { data: fileList } = list

  const readCounts = () =>
    attempt('同步数量读取', async () => {
      const { getSyncErrorCount } = DBManager.file
      counts.value = await Promise.all([
        getSyncErrorCount(rootId, { state: [SUSPENDING, UPLOADING, WAITING], typeCondition: 'files' }),
        getSyncErrorCount(rootId, { state: EXCEPTION }),
      ])
    })
  // the engine writes in the same moment what it tells, or is told
  const count = throttleCall(() => setTimeout(readCounts), countTime)

  function reload() {
    count()
    list.restart()
  }
  reload()

  const leave = ({ fileId }: Pick<FileSyncRecord, 'fileId'>) => {
    fileList.value = fileList.value.filter(each => each.fileId !== fileId)
    count()
  }

  return {
    ...list,
    activeTab,
    tabList: computed(() =>
      tabs.map(({ name }, index) => ({ name, index, count: counts.value[index] ?? 0 })),
    ),
    reload,
    leave,
    changeTab(index: number) {
      activeTab.value = index
      reload()
    },
    /** Shows the state that an action has brought, before the engine tells it. */
    mark: (row: FileSyncRecord, state: string) =>
      void (fileList.value = fileList.value.map(each => (each === row ? { ...row, state } : each))),

    updateFileByState(record: FileSyncRecord) {
      if (record.rootId !== rootId || !record.pid) return
      count()
      const shown = { ...record }
      const place = fileList.value.findIndex(({ fileId }) => fileId === record.fileId)
      if (!belongs(record)) leave(record)
      else if (place >= 0) fileList.value = fileList.value.with(place, shown)
      // those that wait come with their pages
      else if (record.state !== WAITING && record.state !== SUSPENDING)
        fileList.value = [shown, ...fileList.value]
    },
  }
}
