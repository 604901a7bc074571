import { runCommand } from '#common/shell'
import { computed } from 'vue'
import { $eventbus } from '#common/eventbus'
import { isProgram } from '#common/fileName'
import { textOf } from '#common/json'
import { lang } from '#common/language'
import { TransferState } from '#common/transfer'
import { KWIMCache } from '#im/cache'
import { Toast, useCommonStore } from '#web/base'

interface OpenFileOptions {
  file: { location: string; type: string }
  openType: 'file' | 'dir'
  /** The copy is no longer there. */
  error: () => void
}

/** How a file is on its way, and what can be done with its copy on this computer. */
export function useFileOpen(key: () => string) {
  const store = useCommonStore()
  const transfer = computed(() => store.fileTransfer[key()])

  return {
    transfer,
    isMoving: computed(() => {
      const state = transfer.value?.state
      return state === TransferState.DOWNLOADING || state === TransferState.UPLOADING
    }),

    /** Programs are shown where they lie, never started. */
    openFile({ file, openType, error }: OpenFileOptions) {
      const { location: fullPath, type } = file
      runCommand('fs-exists', {
        path: fullPath,
        callback(exists) {
          if (exists) {
            const isShown = openType === 'dir' || isProgram(`.${type}`) || isProgram(fullPath)
            return void runCommand(isShown ? 'shell-showItemInFolder' : 'shell-openItem', { fullPath })
          }
          Toast(lang('文件已被移除或损坏，请重新下载！'))
          const id = key()
          store.update_file_transfer({ id })
          error()
          $eventbus.$emit('removeTransferFile', { fid: id, state: TransferState.COMPLETE })
        },
      })
    },

    handleStop() {
      const id = key()
      const state = textOf(transfer.value?.state)
      $eventbus.$emit('removeTransferFile', { fid: id, state })
      if (state === TransferState.UPLOADING) KWIMCache.getMessageManager().removeCache(id)
      store.update_file_transfer({ id })
    },
  }
}
