import { computed, ref, shallowRef, watch, watchEffect } from 'vue'
import { compareDescBy } from '#common/text'
import { lang } from '#common/language'
import { logger } from '#common/logger'
import { newestRequest } from '#common/newestRequest'
import { type LiveTransfer, TransferState, TransferType } from '#common/transfer'
import { Toast, confirm, follow, useCommonStore } from '#web/base'
import type { ListPages } from '#web/shared/paging/usePages'
import type { TransferList } from '../transferList'
import { isFolder, isOfLibrary } from '../transferTree'

const { WAITING, DOWNLOADING, UPLOADING, SUSPENDING, EXCEPTION } = TransferState
const { UPLOAD, DOWNLOAD, FINISHED } = TransferType

/** Folders of the path that are shown with their names; those before them fold into a menu. */
const shownCrumbs = 4

/** What the transfer list shows, and what its buttons do. */
export function useTransferScreen(list: TransferList) {
  const store = useCommonStore()
  const activeMenu = computed(() => follow(list).activeMenu)
  const isFinishedMenu = computed(() => activeMenu.value === FINISHED)
  const crumbs = shallowRef<LiveTransfer[]>([])
  const pid = computed(() => crumbs.value.at(-1)?.fileId ?? '')
  const keyword = ref('')
  const found = shallowRef<LiveTransfer[]>()
  const tableData = shallowRef<LiveTransfer[]>([])
  const multipleSelection = shallowRef<ReadonlySet<LiveTransfer>>(new Set())
  const isWaiting = ref(false)
  const search = newestRequest(() => activeMenu.value)

  const leftMenus = computed(() => {
    const { tree, finishedRootCount } = follow(list)
    return [
      {
        menu: UPLOAD,
        name: lang('正在上传'),
        icon: 'icon-transfer-upload',
        count: tree.level(UPLOAD).length,
      },
      {
        menu: DOWNLOAD,
        name: lang('正在下载'),
        icon: 'icon-transfer-download',
        count: tree.level(DOWNLOAD).length,
      },
      { menu: FINISHED, name: lang('已完成'), icon: 'icon-cloud-file', count: finishedRootCount },
    ]
  })
  const activeLeftMenu = computed(() => leftMenus.value.find(({ menu }) => menu === activeMenu.value)!)

  /** Rows stay where they are while they are on their way: only another level is sorted anew. */
  let shown: LiveTransfer[] = []
  let shownLevel = ''
  watchEffect(() => {
    const menu = activeMenu.value
    const level = `${menu} ${pid.value}`
    const present = follow(list).tree.level(menu, pid.value)
    if (menu === FINISHED) {
      shown =
        found.value?.filter(({ fileId }) => list.tree.taskMap.has(fileId)) ?? present.toSorted(latestFirst)
    } else if (level !== shownLevel) {
      shown = present.toSorted(compareDescBy('percent'))
    } else {
      const left = new Set(present)
      const kept = shown.filter(task => left.delete(task))
      shown = [...kept, ...left]
    }
    shownLevel = level
    tableData.value = shown
  })

  const clearSelection = () => (multipleSelection.value = new Set())
  const selected = computed(() => tableData.value.filter(task => multipleSelection.value.has(task)))
  const hasSelection = computed(() => selected.value.length > 0)

  function endSearch() {
    search.drop()
    found.value = undefined
  }

  watch(activeMenu, () => {
    crumbs.value = []
    keyword.value = ''
    endSearch()
    clearSelection()
  })

  const isReading = ref(false)
  const hasFailed = ref(false)
  async function readFinished() {
    isReading.value = true
    hasFailed.value = !(await list.loadMoreFinished())
    isReading.value = false
  }
  const isWhole = () => !isFinishedMenu.value || pid.value !== '' || found.value !== undefined
  const pages: ListPages = {
    isLoading: isReading,
    hasFailed,
    isEnd: computed(() => isWhole() || (!isReading.value && !follow(list).hasMoreFinished)),
    loadMore: () => void readFinished(),
    retry: () => void readFinished(),
  }

  /** Takes no clicks meanwhile. */
  async function waitFor(work: Promise<unknown>) {
    isWaiting.value = true
    try {
      await work
    } finally {
      isWaiting.value = false
    }
  }

  async function changeCatalogue(path: LiveTransfer[]) {
    const folder = path.at(-1)
    if (folder && isFinishedMenu.value) await waitFor(list.readFolder(folder.fileId))
    endSearch()
    clearSelection()
    crumbs.value = path
  }

  const permissions = computed(() => {
    const roots = follow(list).tree.level(activeMenu.value).filter(isOfLibrary)
    const states = (task: LiveTransfer, ...wanted: string[]) => wanted.includes(follow(task).state ?? '')
    return {
      allStopEnable: roots.some(
        task =>
          states(task, DOWNLOADING, WAITING) ||
          (states(task, UPLOADING) && task.bindInfo.directBucket === true),
      ),
      allStartEnable: roots.some(task => states(task, SUSPENDING, EXCEPTION)),
    }
  })

  async function handleSearch(text: string) {
    const wanted = text.trim()
    if (!wanted) return endSearch()
    const isWanted = search.begin()
    try {
      const hits = await list.search(wanted)
      if (!isWanted()) return
      crumbs.value = []
      keyword.value = wanted
      found.value = hits
    } catch (error) {
      logger.error({ message: '加载已完成传输记录失败', extra: { error } })
    }
  }

  async function handleDeleteAll() {
    const tasks = selected.value
    clearSelection()
    if (!tasks.length) await waitFor(list.handleDeleteAll(activeMenu.value))
    else await waitFor(deleteTasks(tasks))
    endSearch()
  }

  const deleteTasks = (tasks: readonly LiveTransfer[]) =>
    isFinishedMenu.value ? list.deleteFinished(tasks) : list.handlePartDelete(tasks)

  return {
    activeMenu,
    isFinishedMenu,
    leftMenus,
    activeLeftMenu,
    tableData,
    pages,
    crumbs,
    pid,
    isWaiting,
    /** What the names are marked with. */
    keyword: computed(() => (found.value ? keyword.value : '')),
    foldedCrumbs: computed(() => crumbs.value.slice(0, -shownCrumbs)),
    lastCrumbs: computed(() => crumbs.value.slice(-shownCrumbs)),
    hasSelection,
    multipleSelection,
    checkAll: computed(() => tableData.value.length > 0 && selected.value.length === tableData.value.length),
    btnPermission: computed(() => ({
      start: permissions.value.allStartEnable && tableData.value.length > 0 && store.onLine,
      stop: permissions.value.allStopEnable && tableData.value.length > 0,
    })),
    totalPercent: computed(() => follow(list).totalPercent(activeMenu.value)),

    changeMenu: (menu: number) => {
      if (menu === activeMenu.value) void changeCatalogue([])
      else list.changeMenu(menu)
    },
    changeCatalogue: (folder?: LiveTransfer) =>
      changeCatalogue(folder ? crumbs.value.slice(0, crumbs.value.indexOf(folder) + 1) : []),
    openFolder: (folder: LiveTransfer) =>
      isFolder(folder) && changeCatalogue([...(found.value ? [] : crumbs.value), folder]),
    handleSearch,

    changeCheckAll(isChecked: boolean) {
      multipleSelection.value = new Set(isChecked ? tableData.value : [])
    },
    changeFileCheck(task: LiveTransfer, isChecked: boolean) {
      const next = new Set(multipleSelection.value)
      if (isChecked) next.add(task)
      else next.delete(task)
      multipleSelection.value = next
    },

    handleClickStartAll() {
      if (hasSelection.value) list.handlePartStart(selected.value)
      else list.handleStartAll(activeMenu.value)
      clearSelection()
    },
    handleClickStopAll() {
      if (hasSelection.value) list.handlePartStop(selected.value)
      else list.handleStopAll(activeMenu.value)
      clearSelection()
    },
    confirmDelete: () =>
      void confirm({ message: lang('确定要删除全部任务吗？'), success: () => void handleDeleteAll() }),
    deleteTask: (task: LiveTransfer) => void deleteTasks([task]),
    changeStatus(task: LiveTransfer) {
      if (store.onLine) list.changeStatus(task)
      else Toast(lang('网络错误,请检查网络设置'))
    },
  }
}

const latestFirst = (left: LiveTransfer, right: LiveTransfer) =>
  (right.finishTime ?? 0) - (left.finishTime ?? 0) || (right.id ?? Infinity) - (left.id ?? Infinity) || 0
