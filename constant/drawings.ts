const longest = 100_000
const mostParts = 1000

/** Shapes, words and colours. What is not among these can film the others, blur them, or fill the page with them. */
const isPart =
  /^(?:\/|!--|\?xml\s|!DOCTYPE svg\b[^[]*$|(?:svg|g|a|defs|symbol|use|title|desc|path|rect|circle|ellipse|line|polyline|polygon|text|tspan|linearGradient|radialGradient|stop|clipPath|mask|style)(?=[\s/>]))/

/** With signs that are written in another way, such a word could hide. */
const costly = /filter|shadow|dash|anim|transition|@|\\|&/i

/** A style can also name a picture, and that one is any. */
const otherPicture = /image-set|src\s*\(|url\s*\(\s*(?:["']\s*)?[^\s"'#]/i

/** What shows other parts. A colour that is referred to shows none. */
const repeating = /<(?:use|mask|clipPath)\b/

/**
 * Whether any page bears the SVG. A part that refers to three others, which do the same, has grown to a thousand within
 * six steps: by nothing else does it grow faster.
 */
export function isPlainDrawing(text: string): boolean {
  if (text.length > longest || costly.test(text) || otherPicture.test(text)) return false
  const parts = text.split('<').slice(1)
  const references = repeating.test(text) ? (text.match(/url\s*\(|href/gi) ?? []) : []
  // a single rule of a style can refer for any number of parts
  if (references.length && text.includes('<style')) return false
  return parts.length * 3 ** (references.length / 3) <= mostParts && parts.every(part => isPart.test(part))
}

/** Followed by what stands after `data:`, encoded: the client's pages get that drawing as it was drawn apart. */
export const drawingAddress = 'https://shell.invalid/drawing?'
