import { defineStore } from 'pinia'
import { ref } from 'vue'
import { __shared } from '../shared'

/** What goes on around the conversation. */
export const usePageState = defineStore('state', () => {
  /** Empty while there is no network. */
  const network = ref('wifi')
  /** From a question to its first answer. */
  const isLoading = ref(false)
  /** Newer pages that a restart would show. */
  const needReboot = ref('')
  /** Open forms about an answer. */
  const feedback = ref(0)
  return {
    network,
    isLoading,
    needReboot,
    feedback,
    setNeedReboot: (address: string) => void (__shared.needReboot = needReboot.value = address),
  }
})
