import { type Ref, nextTick, onActivated, onBeforeUnmount, onMounted, ref } from 'vue'
import { nextFrame } from '#common/nextFrame'
import { onScrollEdge } from '#common/scrolling'
import { MOST_SHOWN, type MessageWindow } from './messageWindow'
import { isAggregate } from './repeatedTexts'

/** A fold at the top grows as long as it has fewer messages, and as long as there are fewer folds. */
const WHOLE_FOLD = 150
const ENOUGH_FOLDS = 5

const upwards = ['ArrowUp', 'PageUp', 'Home']
const downwards = ['ArrowDown', 'PageDown', 'End']

export interface ListElements {
  /** What scrolls. */
  viewport: Ref<HTMLElement | null>
  /** Has a child for each item. */
  body: Ref<HTMLElement | null>
}

/** Keeps the newest message in sight, or else what the user looks at, and fetches pages at the ends of the list. */
export function useListScroll(
  { viewport, body }: ListElements,
  messages: MessageWindow,
  onEnd: () => void,
  /** Whether what comes leaves the list where it is. */
  isHeld: () => boolean,
) {
  const { list, agList, bottomEnd, loading, requestPreData, requestNextData } = messages
  /** The user is somewhere above the end. */
  const hasScroll = ref(false)
  let offset = 0
  let height = 0
  let savedOffset = 0

  const isAtEnd = ({ scrollTop, clientHeight, scrollHeight }: Element) =>
    scrollTop + clientHeight >= scrollHeight - 5

  function scrollToEnd(): void {
    hasScroll.value = false
    const element = viewport.value
    if (!element) return
    element.scrollTop = element.scrollHeight
    // with fewer rows above, the end lies further up: that is not the user's doing
    offset = element.scrollTop
  }

  /** The very top would ask for the page before it. */
  function scrollTo(top: number): void {
    const element = viewport.value
    if (!element) return
    element.scrollTop = Math.max(top, 1)
    hasScroll.value = !bottomEnd.value || !isAtEnd(element)
  }

  /** From here on the browser keeps in its place what the user looks at. At the very top it does not. */
  function leaveTop(): void {
    if (viewport.value?.scrollTop === 0) viewport.value.scrollTop = 1
  }

  async function onMessageScrollBottom(): Promise<void> {
    await requestNextData(nextFrame)
    await nextTick()
    // the last page is not passed over: the user comes to its end by himself
    if (!bottomEnd.value || !hasScroll.value || !viewport.value || !isAtEnd(viewport.value)) return
    hasScroll.value = false
    onEnd()
  }

  function onScroll(event: Event): void {
    const element = event.target as Element
    // In a window of another size, or a page that is shown larger, all lies elsewhere: that is not the user's doing.
    const isUp = element.scrollTop < offset && element.clientHeight === height
    offset = element.scrollTop
    height = element.clientHeight
    if (element.scrollHeight <= element.clientHeight) return
    if (isUp && !isAtEnd(element)) hasScroll.value = true
    onScrollEdge(event, {
      top: () => void requestPreData(nextFrame),
      bottom: () => void onMessageScrollBottom(),
    })
  }

  /** At its ends there is nothing left to scroll, and the user wants more. */
  function pageFromEnd(isUpwards: boolean, isDownwards: boolean): void {
    const element = viewport.value
    if (isUpwards && element?.scrollTop === 0) void requestPreData(nextFrame)
    if (isDownwards && element && !bottomEnd.value && isAtEnd(element)) void onMessageScrollBottom()
  }

  const isTopFoldGrowing = () => {
    const [first] = agList.value
    return (
      isAggregate(first) &&
      list.value.length < MOST_SHOWN &&
      first.arr.length < WHOLE_FOLD &&
      agList.value.filter(isAggregate).length < ENOUGH_FOLDS
    )
  }
  let filledWith = 0
  /** Loads more while the list is shorter than its place or begins within a fold, and each page brings something. */
  function fill(isShort = false): void {
    const { length } = list.value
    if (length === filledWith || loading.value || !(isShort || isTopFoldGrowing())) return
    filledWith = length
    messages.fillUp()
  }

  /** Sizes are known now, and nothing is painted yet. */
  const sizes = new ResizeObserver(changes => {
    const isGrowing = changes.every(({ target }) => target === body.value)
    if (isHeld() && isGrowing && viewport.value && !isAtEnd(viewport.value)) hasScroll.value = true
    if (bottomEnd.value && !hasScroll.value) {
      scrollToEnd()
      messages.letGoAbove()
      void nextTick(scrollToEnd)
    }
    fill((body.value?.offsetHeight ?? 0) < (viewport.value?.clientHeight ?? 0))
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
    leaveTop,
    fill,
    scrollToEnd,
    scrollTo,
    saveScrollPosition: () => void (savedOffset = viewport.value?.scrollTop ?? 0),
    onScroll,
    onWheel: ({ deltaY }: WheelEvent) => pageFromEnd(deltaY < 0, deltaY > 0),
    onKeydown: ({ key }: KeyboardEvent) => pageFromEnd(upwards.includes(key), downwards.includes(key)),
  }
}

export type ListScroll = ReturnType<typeof useListScroll>
