import { type Ref, computed, onBeforeUnmount, ref, watch } from 'vue'

/** A long list that is drawn as far as the user looks: more of it comes when `end` comes into view. */
export function useGrowingList<Item>(list: Ref<Item[]>, end: Readonly<Ref<Element | null>>, step = 60) {
  const size = ref(step)
  const observer = new IntersectionObserver(entries => {
    if (entries.some(({ isIntersecting }) => isIntersecting)) size.value += step
  })
  watch([end, size], ([element]) => {
    // told anew, also when it is still in view
    observer.disconnect()
    if (element) observer.observe(element)
  })
  onBeforeUnmount(() => observer.disconnect())
  return computed(() => list.value.slice(0, size.value))
}
