import { onBeforeUnmount, ref, type ShallowRef } from 'vue'

/** The section that one reads with the column scrolled so far; the last one at the end, which cannot come to the top. */
export function sectionAt(tops: { index: number; top: number }[], position: number, end: number) {
  if (position >= end - 1) return tops.at(-1)?.index
  return (tops.findLast(({ top }) => top <= position) ?? tops[0])?.index
}

/** How long a section takes to slide to the top. */
const SLIDING = 1000
const SCROLL_PAUSE = 200

/** Keeps the list of sections beside their column on what the user reads, and leads to what he chooses. */
export function useSectionList(column: Readonly<ShallowRef<HTMLElement | null>>) {
  const selectedIndex = ref(0)
  let sliding: ReturnType<typeof setTimeout> | undefined
  let pause: ReturnType<typeof setTimeout> | undefined

  const elementOf = (index: number) => column.value?.querySelector<HTMLElement>(`#roll_top_${index}`)

  function followScrolling() {
    pause = undefined
    const box = column.value
    if (sliding || !box) return
    const tops = [...box.querySelectorAll<HTMLElement>('[id^="roll_top_"]')].map(({ id, offsetTop }) => ({
      index: Number(id.slice('roll_top_'.length)),
      top: offsetTop,
    }))
    selectedIndex.value = sectionAt(tops, box.scrollTop, box.scrollHeight - box.clientHeight) ?? 0
  }
  const onScroll = () => void (pause ??= setTimeout(followScrolling, SCROLL_PAUSE))

  function goTo(index: number) {
    const section = elementOf(index)
    if (!section) return
    clearTimeout(sliding)
    sliding = setTimeout(() => (sliding = undefined), SLIDING)
    selectedIndex.value = index
    column.value?.scrollTo({ top: section.offsetTop, behavior: 'smooth' })
  }

  onBeforeUnmount(() => {
    clearTimeout(sliding)
    clearTimeout(pause)
  })
  return { selectedIndex, onScroll, goTo }
}
