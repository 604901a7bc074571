import { watch } from 'vue'
import { TransferState } from '#common/transfer'
import { useCommonStore } from '#web/base'

/**
 * Lets a download wait while another file of the same name is on its way: only what lies on the disk already is told
 * apart there. Resolves with whether the download is still wanted when its turn has come.
 */
export function takeName(id: string, shortFileName: string): Promise<boolean> {
  const store = useCommonStore()
  const isTaken = () =>
    Object.values(store.fileTransfer).some(
      other =>
        other.id !== id && other.state === TransferState.DOWNLOADING && other.shortFileName === shortFileName,
    )
  return new Promise(resolve => {
    const stop = watch(
      () => !store.fileTransfer[id] || !isTaken(),
      isTurn => {
        if (!isTurn) return
        const isWanted = Boolean(store.fileTransfer[id])
        // at once, so that the next one that waits goes on waiting
        if (isWanted) store.update_file_transfer({ id, shortFileName })
        resolve(isWanted)
        queueMicrotask(() => stop())
      },
      { immediate: true, flush: 'sync' },
    )
  })
}
