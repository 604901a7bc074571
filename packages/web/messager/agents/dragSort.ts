import Sortable from 'sortablejs'

/** So near an edge the list scrolls, by so much each time. In px and ms. */
const edge = 50
const step = 2
const pace = 10

interface Handlers {
  begin: () => void
  /** Gets the rows' ids as they stand now. */
  drop: (ids: string[]) => void
}

/** Lets the user put the rows of a list into order by their handles. What it returns ends that. */
export function sortByDragging(list: HTMLElement, { begin, drop }: Handlers): () => void {
  let after: Node | null = null
  let pointer = 0
  let scrolling: ReturnType<typeof setInterval> | undefined

  const follow = ({ clientY }: PointerEvent) => void (pointer = clientY)
  function scroll() {
    const { top, bottom } = list.getBoundingClientRect()
    if (pointer < top + edge) list.scrollTop -= step
    else if (pointer > bottom - edge) list.scrollTop += step
  }
  function stop() {
    clearInterval(scrolling)
    document.removeEventListener('pointermove', follow)
  }

  const sortable = Sortable.create(list, {
    draggable: '[data-id]',
    handle: '.drag',
    animation: 100,
    scroll: false,
    // the browser's own dragging shows the row in its own way, and differently on each system
    forceFallback: true,
    fallbackClass: 'floating',
    ghostClass: 'place',
    onStart({ item }) {
      after = item.nextSibling
      const { top, height } = item.getBoundingClientRect()
      pointer = top + height / 2
      document.addEventListener('pointermove', follow)
      scrolling = setInterval(scroll, pace)
      begin()
    },
    onEnd({ item }) {
      stop()
      const ids = sortable.toArray()
      // The row belongs to the page, which moves it by itself when it has the new order.
      list.insertBefore(item, after)
      drop(ids)
    },
  })
  return () => {
    stop()
    sortable.destroy()
  }
}
