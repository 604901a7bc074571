import { savedLink } from '#runtime/messages/messageForm'
import { whenWrittenAnew } from '#runtime/inPage/writtenAnew'

/** Heard by the client's world, which shares no object with the page's. Whoever forges it saves nothing. */
const used = 'runtime:used'

/**
 * What is clicked while Alt is held the browser would save by itself, as the user and wherever the link or the form
 * leads. So the shell saves it, in every frame, unless the page has a use for such clicks, and a form is sent as ever.
 */
export function saveLinks() {
  const save = (event: MouseEvent) => {
    const { isTrusted, altKey, ctrlKey, metaKey, shiftKey } = event
    if (!isTrusted || !altKey || ctrlKey || metaKey || shiftKey) return
    const path = event.composedPath().filter(part => part instanceof Element)
    const link = path.find(part => part.matches(links)) as HTMLAnchorElement | SVGAElement | undefined
    if (!link) return pressPlainly(event, path)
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
  const hear = () => addEventListener('click', save, true)
  hear()
  whenWrittenAnew(hear)
}

const links = 'a[href], area[href], a[*|href]'
const sending = 'button:not([type=button]), input[type=submit], input[type=image]'

/**
 * A page may hide its links in the place that was clicked. A copy of the click does not come to them, and later than the
 * click itself it saves nothing either: it only presses what lies around the place.
 */
function pressPlainly(event: MouseEvent, path: Element[]) {
  const [place] = path
  const isIn = (selector: string) => path.some(part => part.matches(selector))
  if (!place || !(mayHide(place) || isIn(sending))) return
  event.preventDefault()
  if (!isIn(`${sending}, label, summary`)) return
  event.stopImmediatePropagation()
  const copy = new PointerEvent(event.type, event)
  setTimeout(() => place.dispatchEvent(copy))
}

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
  const hear = () => addEventListener('click', tell, true)
  hear()
  whenWrittenAnew(hear)
}
