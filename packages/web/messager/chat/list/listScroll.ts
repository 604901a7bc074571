import { type Ref, nextTick, onActivated, onBeforeUnmount, onMounted, ref } from 'vue'
import { debounceCall } from '#common/calls'
import { onScrollEdge } from '#common/scrolling'
import { type MessageWindow } from './messageWindow'
import { isAggregate } from './repeatedTexts'

/** A fold at the top grows as long as it has fewer messages, and as long as there are fewer folds. */
const WHOLE_FOLD = 150
const ENOUGH_FOLDS = 5

const upwards = ['ArrowUp', 'PageUp', 'Home']

export interface ListElements {
  /** What scrolls. */
  viewport: Ref<HTMLElement | null>
  /** Has a child for each item. */
  body: Ref<HTMLElement | null>
}

/** Keeps the newest message in sight, or else what the user looks at, and fetches pages at the ends of the list. */
export function useListScroll(
  { viewport, body }: ListElements,
  { list, agList, topEnd, bottomEnd, loading, requestPreData, requestNextData }: MessageWindow,
  onEnd: () => void,
) {
  /** The user is somewhere above the end. */
  const hasScroll = ref(false)
  let offset = 0
  let savedOffset = 0

  const isAtEnd = ({ scrollTop, clientHeight, scrollHeight }: Element) =>
    scrollTop + clientHeight >= scrollHeight - 5

  function scrollToEnd(): void {
    hasScroll.value = false
    if (viewport.value) viewport.value.scrollTop = viewport.value.scrollHeight
  }

  /** The very top would ask for the page before it. */
  function scrollTo(top: number): void {
    const element = viewport.value
    if (!element) return
    element.scrollTop = Math.max(top, 1)
    hasScroll.value = !bottomEnd.value || !isAtEnd(element)
  }

  /** What stood at the top of the list stays where it is. */
  async function loadAbove(): Promise<boolean> {
    const rows = Array.from(body.value?.children ?? []).slice(0, 2) as HTMLElement[]
    const places = rows.map(row => ({ row, top: row.offsetTop }))
    if (!(await requestPreData())) return false
    if (!places.length) return true
    await nextTick()
    const kept = places.find(({ row }) => row.isConnected)
    // further down the browser keeps the place by itself
    if (viewport.value?.scrollTop === 0) scrollTo(kept ? kept.row.offsetTop - kept.top : 1)
    return true
  }
  const pageUp = debounceCall(() => void loadAbove(), 100, true)

  async function onMessageScrollBottom(): Promise<void> {
    await requestNextData()
    if (!bottomEnd.value || !hasScroll.value) return
    hasScroll.value = false
    onEnd()
  }

  function onScroll(event: Event): void {
    const element = event.target as Element
    const isUp = element.scrollTop < offset
    offset = element.scrollTop
    if (element.scrollHeight <= element.clientHeight) return
    if (isUp && !isAtEnd(element)) hasScroll.value = true
    onScrollEdge(event, { top: pageUp, bottom: () => void onMessageScrollBottom() })
  }

  /** At the top there is nothing left to scroll, and the user wants more. */
  function pageUpFromTop(isUpwards: boolean): void {
    if (isUpwards && viewport.value?.scrollTop === 0) pageUp()
  }

  const isTopFoldGrowing = () => {
    const [first] = agList.value
    return (
      isAggregate(first) &&
      first.arr.length < WHOLE_FOLD &&
      agList.value.filter(isAggregate).length < ENOUGH_FOLDS
    )
  }
  const isFilled = () => (body.value?.offsetHeight ?? 0) >= (viewport.value?.clientHeight ?? 0)

  /** Loads more while the list is shorter than its place, or begins within a fold. */
  let isFilling = false
  async function fill(): Promise<void> {
    if (isFilling || loading.value) return
    isFilling = true
    let count
    do {
      count = list.value.length
      if (topEnd.value || (isFilled() && !isTopFoldGrowing())) break
    } while ((await loadAbove()) && list.value.length > count)
    isFilling = false
  }

  /** Sizes are known now, and nothing is painted yet. */
  const sizes = new ResizeObserver(() => {
    if (bottomEnd.value && !hasScroll.value) scrollToEnd()
    void fill()
  })
  onMounted(() => {
    for (const { value } of [viewport, body]) if (value) sizes.observe(value)
  })
  onBeforeUnmount(() => sizes.disconnect())
  onActivated(() => {
    if (hasScroll.value) scrollTo(savedOffset)
    else scrollToEnd()
  })

  return {
    hasScroll,
    scrollToEnd,
    scrollTo,
    saveScrollPosition: () => void (savedOffset = viewport.value?.scrollTop ?? 0),
    onScroll,
    onWheel: ({ deltaY }: WheelEvent) => pageUpFromTop(deltaY < 0),
    onKeydown: ({ key }: KeyboardEvent) => pageUpFromTop(upwards.includes(key)),
  }
}

export type ListScroll = ReturnType<typeof useListScroll>
