import { computed, onMounted, ref } from 'vue'
import { nameToSave } from '#constant/fileNames'
import { $eventbus } from '#common/eventbus'
import { isProgram } from '#common/isProgram'
import { textOf } from '#common/json'
import { lang } from '#common/language'
import { runCommand } from '#common/shell'
import { TransferState } from '#common/transfer'
import { KWIMCache } from '#im/cache'
import { Toast, useCommonStore } from '#web/base'
import { getLocationByFid } from './getLocationByFid'
import { shortNameOf } from './shortNameOf'

interface StoredFile {
  /** What its transfer goes by. */
  key: string
  /** Without one it goes by its address, where others may claim that another file lies. */
  fid: string
  name: string
  type: string
}

interface Copy {
  /** The place that the file's own record tells. */
  written?: () => string
  /** The copy is no longer there. */
  lost?: () => void
}

/** How a file is on its way, and what can be done with its copy on this computer. */
export function useFileOpen(file: () => StoredFile, { written = () => '', lost }: Copy = {}) {
  const store = useCommonStore()
  const transfer = computed(() => store.fileTransfer[file().key])
  /** Empty when the user has removed the copy. */
  const found = ref<string>()
  const isItsOwn = () => {
    const { fid, name } = file()
    const loaded = textOf(transfer.value?.shortFileName)
    return Boolean(fid) || !loaded || loaded === shortNameOf(nameToSave(name))
  }
  const location = computed(
    () => (isItsOwn() && textOf(transfer.value?.location)) || (found.value ?? written()),
  )
  onMounted(async () => {
    found.value = (await getLocationByFid(file().fid)) || undefined
  })

  return {
    transfer,
    percent: computed(() => `${100 * Math.min(Number(transfer.value?.percent) || 0, 1)}%`),
    location,
    isMoving: computed(() => {
      const state = transfer.value?.state
      return state === TransferState.DOWNLOADING || state === TransferState.UPLOADING
    }),

    /** Programs are shown where they lie, never started. */
    open(openType: 'file' | 'dir') {
      const fullPath = location.value
      const { key: id, type } = file()
      runCommand('fs-exists', {
        path: fullPath,
        callback(exists) {
          if (exists) {
            const isShown = openType === 'dir' || isProgram(`.${type}`) || isProgram(fullPath)
            return void runCommand(isShown ? 'shell-showItemInFolder' : 'shell-openItem', { fullPath })
          }
          Toast(lang('文件已被移除或损坏，请重新下载！'))
          store.update_file_transfer({ id })
          found.value = ''
          lost?.()
          $eventbus.$emit('removeTransferFile', { fid: id, state: TransferState.COMPLETE })
        },
      })
    },

    handleStop() {
      const id = file().key
      const state = textOf(transfer.value?.state)
      $eventbus.$emit('removeTransferFile', { fid: id, state })
      if (state === TransferState.UPLOADING) KWIMCache.getMessageManager().removeCache(id)
      store.update_file_transfer({ id })
    },
  }
}
