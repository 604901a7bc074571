/** What got its tooltip from here, and which. */
const told = new WeakMap<Element, string>()

/** So far up from what is under the pointer its text may be cut: names hold marks and icons. */
const depth = 4

/** Whether some of its text is hidden behind an ellipsis. */
export function isCutText(element: Element): boolean {
  const { textOverflow, webkitLineClamp = 'none' } = getComputedStyle(element)
  // what does not fit its last line by a fraction still fits
  if (webkitLineClamp !== 'none') return element.scrollHeight > element.clientHeight + 1
  return textOverflow === 'ellipsis' && element.scrollWidth > element.clientWidth
}

/** Whether somebody else says it already. */
function isSaid(element: Element, text: string): boolean {
  const title = element.closest('[title]')?.getAttribute('title') ?? ''
  return title.includes(text) || Boolean(element.closest('.el-tooltip__trigger'))
}

/** The text may have changed since, or have got its room. */
function update(element: Element) {
  const before = told.get(element)
  if (before !== undefined && element.getAttribute('title') === before) element.removeAttribute('title')
  told.delete(element)
  const text = isCutText(element) ? element.textContent.trim() : ''
  if (!text || isSaid(element, text)) return
  element.setAttribute('title', text)
  told.set(element, text)
}

function onPointer({ target }: Event) {
  let element = target instanceof Element ? target : null
  for (let level = 0; element && level < depth; level++) {
    update(element)
    element = element.parentElement
  }
}

/** Whatever is cut by an ellipsis, in one line or after several, can be read whole under the pointer. */
export const followCutTexts = () => document.addEventListener('pointerover', onPointer, { passive: true })
