/*
 * Answers two calls over the port, one that searches the page's text and one that ends the search.
 * A call with a new text or case setting searches the whole body and keeps the ranges; a call with
 * the same ones only steps to the next or previous range. The places are painted through the CSS
 * highlight registry and an adopted style sheet, so stopping clears both.
 */
import type { Port } from '#runtime/inPage/port'

const marks = { all: 'runtime-found', current: 'runtime-found-current' }

/** Finds a text in the document and marks every place, without touching the page's elements. */
export function offerFind(port: Port) {
  let places: Range[] = []
  let current = -1
  let wanted = ''
  const style = new CSSStyleSheet()

  const stop = () => {
    places = []
    wanted = ''
    current = -1
    Object.values(marks).forEach(name => CSS.highlights.delete(name))
    document.adoptedStyleSheets = document.adoptedStyleSheets.filter(sheet => sheet !== style)
  }

  const start = (text: string, matchCase: boolean) => {
    stop()
    wanted = text
    // An empty text must not reach search: indexOf finds it without moving on, so the loop there
    // would not end.
    places = text ? search(text, matchCase) : []
    style.replaceSync(
      `::highlight(${marks.all}) { background: #ffe58f; color: #000 }
       ::highlight(${marks.current}) { background: #ff9632; color: #000 }`,
    )
    document.adoptedStyleSheets = [...document.adoptedStyleSheets, style]
    CSS.highlights.set(marks.all, new Highlight(...places))
  }

  port.offer({
    find(
      text: string,
      { backwards = false, matchCase = false }: { backwards?: boolean; matchCase?: boolean },
    ) {
      const key = `${matchCase} ${text}`
      if (key !== wanted) {
        start(text, matchCase)
        // Set after start, which puts the bare text here; otherwise the next call would search
        // anew.
        wanted = key
      }
      const { length } = places
      if (!length) return { count: 0, current: 0 }
      // With 3 places, the first step goes from -1 to 0, or backwards to 2, and a step back from 0
      // gives (0 - 1 + 3) % 3 = 2.
      current = current < 0 && backwards ? length - 1 : (current + (backwards ? -1 : 1) + length) % length
      const place = places[current]!
      CSS.highlights.set(marks.current, new Highlight(place))
      place.startContainer.parentElement?.scrollIntoView({ block: 'center' })
      return { count: length, current: current + 1 }
    },
    stopFinding: stop,
  })
}

/** Places within one text node each: a word that is split by markup is not found. */
function search(text: string, matchCase: boolean) {
  const fold = (value: string) => (matchCase ? value : value.toLowerCase())
  const sought = fold(text)
  const places: Range[] = []
  const nodes = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT)
  while (nodes.nextNode()) {
    const node = nodes.currentNode as Text
    const content = fold(node.data)
    // Some letters change their length with their case; such a text is searched as it stands.
    const searched = content.length === node.data.length ? content : node.data
    // Places do not overlap: in 'aaa', 'aa' is found at 0 only, as the next look starts at 2.
    for (let at = searched.indexOf(sought); at >= 0; at = searched.indexOf(sought, at + sought.length)) {
      if (!node.parentElement?.checkVisibility()) break
      const place = new Range()
      place.setStart(node, at)
      place.setEnd(node, at + sought.length)
      places.push(place)
    }
  }
  return places
}
