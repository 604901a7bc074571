import { computed, onScopeDispose, ref } from 'vue'
import { logger } from '#common/logger'
import { askShell, bridge } from '#common/shell'
import type { ProcessUsage } from '#constant/records'
import { mergeUsage, type ProcessRow, toRows, totalsOf } from './processRow'

const pause = 2000

/** Every process of the client, looked at anew every two seconds. */
export function useProcesses() {
  const rows = ref<ProcessRow[]>([])
  const totals = computed(() => totalsOf(rows.value))
  let timer: ReturnType<typeof setTimeout> | undefined
  let hasEnded = false

  function merge(usage: ProcessUsage) {
    const row = rows.value.find(({ pid }) => pid === usage.pid)
    if (row) mergeUsage(row, usage)
  }

  async function refresh() {
    try {
      rows.value = toRows(await askShell('browser.getAllProcessInfo'), rows.value)
      const { browserInfo, diagnostor } = bridge()!
      const { webContentsId: ownId } = browserInfo
      const others = rows.value.flatMap(({ webContentsId: id }) => (id && id !== ownId ? [id] : []))
      diagnostor.getProcessUsages(ownId, others, merge)
    } catch (error) {
      logger.error({ message: '读取进程列表失败', extra: { error } })
    }
    if (!hasEnded) timer = setTimeout(() => void refresh(), pause)
  }
  void refresh()
  onScopeDispose(() => {
    hasEnded = true
    clearTimeout(timer)
  })

  return { rows, totals }
}
