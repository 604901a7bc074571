/*
 * Picks the first new application of a list and opens the guide for it, unless this member's mark
 * is already stored.
 */
import { type Ref, ref, watch } from 'vue'
import { storage, storageKeyStarts } from '#common/storage'
import { vuexBridge } from '#common/vuexBridge'
import type { ListedApp } from '#web/shared/applications/appCache'
import { isNew } from '../editor/useEditor'

/** Explains an application that the service recommends: once to each administrator. */
export function useGuide(isOffered: boolean, apps: Readonly<Ref<ListedApp[]>>) {
  const newAppItem = ref<ListedApp>()
  const isShowNewGuide = ref(false)
  const key = `${storageKeyStarts.newApplicationGuide}${vuexBridge.getLogonUser()?.member_id}`

  watch(apps, list => {
    const found = isOffered ? list.find(isNew) : undefined
    if (!found || newAppItem.value || storage.get(key)) return
    newAppItem.value = found
    isShowNewGuide.value = true
    // Stored on showing, not on closing, so a guide that was left halfway does not come back.
    storage.set(key, 'true')
  })
  return { newAppItem, isShowNewGuide, closeGuide: () => void (isShowNewGuide.value = false) }
}
