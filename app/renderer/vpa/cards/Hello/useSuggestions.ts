import { type Ref, computed, ref } from 'vue'
import { createWelcomeDisplayInfo } from './welcomeDisplay'

/** Turns the pages of a list of suggestions; the sign for it turns meanwhile. */
export function useSuggestions<Item extends { isTop?: unknown }>(
  items: Readonly<Ref<readonly Item[]>>,
  pause: number,
) {
  const index = ref(0)
  const isTurning = ref(false)
  const page = computed(() => createWelcomeDisplayInfo(items.value, index.value, 5))
  return {
    isTurning,
    shown: computed(() => page.value.list),
    turn() {
      if (isTurning.value) return
      isTurning.value = true
      setTimeout(() => {
        index.value = page.value.nextIndex
        isTurning.value = false
      }, pause)
    },
  }
}
