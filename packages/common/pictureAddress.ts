import { drawingAddress, isPlainDrawing } from '#constant/drawings'

/** The browser ends with an address that is longer than two million signs, and one of others' can become nine. */
const longest = 200_000

/** The text of a `data:` address. */
function textIn(head: string, body: string): string | undefined {
  try {
    const text = decodeURIComponent(body)
    return /;\s*base64\s*$/i.test(head) ? atob(text) : text
  } catch {
    return undefined
  }
}

/** Where a page asks for the picture that somebody has named. It is empty for what no page bears. */
export function pictureAddress(given: string): string {
  // browsers leave out whatever comes before the "!" in their table of signs
  const [, head, body] = /^[^!-\uffff]*d\s*a\s*t\s*a\s*:([^,]*),([^]*)$/i.exec(given) ?? []
  if (head === undefined || body === undefined) return given.length > longest ? '' : given
  if (!/svg/i.test(head.replace(/\s/g, '')) || isPlainDrawing(textIn(head, body) ?? '<')) return given
  return given.length > longest ? '' : drawingAddress + encodeURIComponent(`${head},${body}`)
}
