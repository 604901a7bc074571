import { ref, watch } from 'vue'
import { nextFrame } from '#common/nextFrame'

/** What is searched for follows what is typed once that is on the screen: a long list keeps no key waiting. */
export function useKeyword() {
  const typed = ref('')
  const keyword = ref('')
  watch(typed, async () => {
    await nextFrame()
    keyword.value = typed.value
  })
  return { typed, keyword }
}
