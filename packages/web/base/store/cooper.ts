import { defineStore } from 'pinia'
import { ref } from 'vue'

/** What the group service knows of a group beside its messages. */
export interface GroupServiceRecord {
  hash?: string
  groupServiceList?: { serviceCode?: string; productLineId?: string; companyId?: string }[]
  [field: string]: unknown
}

export const useCooperStore = defineStore('cooper', () => {
  /** The group's id in the message service → its record. */
  const cooperInfo = ref<Record<string, GroupServiceRecord>>({})

  return {
    cooperInfo,
    getCooperInfo: (groupId: string) => cooperInfo.value[groupId],
    /** `gid` is the group's id in the message service here. */
    update_cooper: ({ gid, ...record }: GroupServiceRecord & { gid: string }) =>
      void (cooperInfo.value[gid] = record),
    remove_cooper: (groupId: string) => void delete cooperInfo.value[groupId],
  }
})
