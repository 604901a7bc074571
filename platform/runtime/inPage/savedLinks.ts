import { savedLink } from '#runtime/messages/messageForm'

/** Heard by the client's world, which shares no object with the page's. Whoever forges it saves nothing. */
const used = 'runtime:used'

/**
 * What is clicked while Alt is held the browser would save by itself, as the user and wherever the link leads. So the
 * shell saves it, in every frame, unless the page has a use for such clicks.
 */
export function saveLinks() {
  const save = (event: MouseEvent) => {
    const { isTrusted, altKey, ctrlKey, metaKey, shiftKey } = event
    if (!isTrusted || !altKey || ctrlKey || metaKey || shiftKey) return
    const path = event.composedPath().filter(part => part instanceof Element)
    const link = path.find(part => part.matches(links)) as HTMLAnchorElement | SVGAElement | undefined
    // a page may hide its links in such a place, which does nothing by itself when it is clicked
    if (!link && path[0] && mayHide(path[0])) return event.preventDefault()
    const href = typeof link?.href === 'string' ? link.href : link?.href.baseVal
    const url = href && URL.parse(href, document.baseURI)?.href
    if (!url || !/^https?:/.test(url)) return
    event.preventDefault()
    let isUsed = false
    const note = () => void (isUsed = true)
    addEventListener(used, note)
    setTimeout(() => {
      removeEventListener(used, note)
      if (!isUsed) window.open(savedLink + encodeURIComponent(url), '', 'noopener')
    })
  }
  addEventListener('click', save, true)
}

const links = 'a[href], area[href], a[*|href]'
/** Within a closed shadow. The names of elements that pages define have a hyphen. */
const mayHide = ({ localName }: Element) =>
  /-|^(article|aside|blockquote|body|div|footer|h\d|header|main|nav|p|section|span)$/.test(localName)

/** In the page's world: its code finds such a click as in any browser, and says by `preventDefault` that it uses it. */
export function tellUsedClicks() {
  const tell = (event: MouseEvent) => {
    if (!event.altKey || !event.defaultPrevented) return
    let isUsed = false
    const preventDefault = () => {
      isUsed = true
      dispatchEvent(new Event(used))
    }
    Object.defineProperties(event, {
      preventDefault: { value: preventDefault },
      defaultPrevented: { get: () => isUsed },
    })
  }
  addEventListener('click', tell, true)
}
