import { defineStore } from 'pinia'
import { computed, ref, shallowRef } from 'vue'
import type { LanguageTable } from '#common/language'
import { storedValues } from '#common/storage'

/** What outside links and other programs ask of the client: the query of a link, and when it came. */
export type CallParams = Record<string, string | number> & { time: number }

/** How far a file of a chat is on its way, by its file id, address or message id. */
export interface FileTransferState {
  id: string
  state?: string
  [field: string]: unknown
}

export const useCommonStore = defineStore('common', () => {
  /** The network's state until the first connection; from then on whether messages come. */
  const onLine = ref(globalThis.navigator?.onLine ?? true)
  // thousands of texts, replaced as a whole
  const language = shallowRef<LanguageTable>({})
  const whiteFiles = ref<string[]>([])
  const callParams = shallowRef<CallParams | null>(null)
  const taskUrl = ref('')
  /** Other than 0: avatars of initials take the theme's colour. */
  const themeAvatar = ref(storedValues.avatarColorMode() ?? 0)
  const fileTransfer = ref<Record<string, FileTransferState>>({})

  /** Whether the tenant lets files of that kind in and out. Without a list it lets all of them. */
  const allowsFile = (extension: string) =>
    !whiteFiles.value.length || whiteFiles.value.includes(extension.toLowerCase())

  /** Adds to what is known of a transfer. An id alone ends it. */
  function update_file_transfer(change: FileTransferState) {
    if (Object.keys(change).length > 1) {
      fileTransfer.value[change.id] = { ...fileTransfer.value[change.id], ...change }
    } else delete fileTransfer.value[change.id]
  }

  function clear_transfer_task(state: string) {
    const left = Object.entries(fileTransfer.value).filter(([, transfer]) => transfer.state !== state)
    fileTransfer.value = Object.fromEntries(left)
  }

  return {
    onLine,
    language,
    whiteFiles,
    allowsFile,
    callParams,
    taskUrl,
    themeAvatar,
    fileTransfer,
    getLanguage: computed(() => language.value),
    update_on_line: (isOnLine: boolean) => void (onLine.value = isOnLine),
    update_language: (table: LanguageTable) => void (language.value = table),
    update_white_files: (extensions: string[]) => void (whiteFiles.value = extensions),
    update_call_params: (params: CallParams | null) => void (callParams.value = params),
    update_task_url: (url: string) => void (taskUrl.value = url),
    update_theme_avatar: (mode: number) => void (themeAvatar.value = storedValues.avatarColorMode(mode) ?? 0),
    update_file_transfer,
    clear_transfer_task,
  }
})
