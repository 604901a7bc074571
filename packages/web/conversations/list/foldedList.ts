import { computed, shallowRef, watch } from 'vue'
import { KWIMCache } from '#im/cache'
import { IMFoldDigest } from '#im/cache/digests/foldDigest'
import { follow } from '#web/base'

/** The conversations of the fold that was opened last, and whether they lie over the list. */
export function useFoldedList() {
  const foldId = shallowRef('')
  const isWanted = shallowRef(false)
  const foldList = computed(() => {
    const fold = follow(KWIMCache.getDigestManager()).get(foldId.value)
    return fold instanceof IMFoldDigest ? [...follow(fold).getAll()] : []
  })
  const isShown = computed(() => isWanted.value && foldList.value.length > 0)
  const hide = () => void (isWanted.value = false)
  // one that was emptied does not come back with its next conversation
  watch(isShown, isStillShown => isStillShown || hide())

  return {
    foldId,
    foldList,
    isShown,
    remember: (id: string) => void (foldId.value = id),
    show(id: string) {
      foldId.value = id
      isWanted.value = foldList.value.length > 0
    },
    hide,
  }
}
