import { defineStore } from 'pinia'
import { computed, ref } from 'vue'
import { type ReleaseCheck } from '#http/updater'

/** What is known of a newer client. */
export const useUpdaterStore = defineStore('updater', () => {
  const canary = ref<ReleaseCheck>({})

  return {
    canary,
    hasNewVersion: computed(() => canary.value.update === true),
    /** Adds what the last check has found. */
    setUpgradeCanary: (answer: ReleaseCheck) => void (canary.value = { ...canary.value, ...answer }),
  }
})
