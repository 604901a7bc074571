import type { Point, Size } from '#constant/records'

/** A text over the picture, in pixels of the page from the picture's corner. It becomes part of the picture last. */
export interface AnnotationText extends Point {
  readonly id: number
  text: string
  fontSize: number
  colour: string
  isEdited: boolean
}

export const padding = 6
export const leastWidth = 20
export const lineHeight = 1.4

const limit = (value: number, most: number) => Math.max(0, Math.min(value, most))

/** At the pointer, but with room for a sign at the right and for a line at the bottom. */
export function placeText({ x, y }: Point, fontSize: number, picture: Size): Point {
  const height = lineHeight * fontSize + 2 * padding
  return {
    x: limit(x, picture.width - leastWidth),
    y: limit(y - padding, picture.height - height),
  }
}

/** Wherever it is drawn to, the whole text stays on the picture. */
export const keepInside = ({ x, y }: Point, text: Size, picture: Size): Point => ({
  x: limit(x, picture.width - text.width),
  y: limit(y, picture.height - text.height),
})

const signs = new Intl.Segmenter()

/** Without its last sign, which may be of several characters. */
export const withoutLastSign = (text: string) => text.slice(0, [...signs.segment(text)].at(-1)?.index ?? 0)

interface Line extends Point {
  text: string
  height: number
}

/** The lines as the page has broken them, in lengths of the window. */
function linesOf(element: Element): Line[] {
  const lines: Line[] = []
  const range = document.createRange()
  const walker = document.createTreeWalker(element, NodeFilter.SHOW_TEXT)
  for (let node = walker.nextNode() as Text | null; node; node = walker.nextNode() as Text | null) {
    for (const { segment, index } of signs.segment(node.data)) {
      range.setStart(node, index)
      range.setEnd(node, index + segment.length)
      const place = range.getClientRects()[0]
      const last = lines.at(-1)
      if (!place || segment === '\n') continue
      if (last && Math.abs(last.y - place.top) < place.height / 2) last.text += segment
      else lines.push({ text: segment, x: place.left, y: place.top, height: place.height })
    }
  }
  return lines
}

/** Draws the texts into a copy of the canvas, exactly where they stand over it. */
export function paintTexts(
  pen: CanvasRenderingContext2D,
  canvas: HTMLCanvasElement,
  elements: Iterable<HTMLElement>,
) {
  const place = canvas.getBoundingClientRect()
  const [scale, ofWindow] = [canvas.width / canvas.offsetWidth, canvas.width / place.width]
  // a copy has no place in the document: general families are fonts by the language
  Object.assign(pen, { lang: document.documentElement.lang })
  for (const element of elements) {
    const { color, fontFamily, fontSize } = getComputedStyle(element)
    pen.fillStyle = color
    pen.font = `${Number.parseFloat(fontSize) * scale}px ${fontFamily}`
    for (const { text, x, y } of linesOf(element)) {
      const top = (y - place.top) * ofWindow
      pen.fillText(text, (x - place.left) * ofWindow, top + pen.measureText(text).fontBoundingBoxAscent)
    }
  }
}
