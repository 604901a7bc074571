const begin = '<html><body><!--StartFragment-->'
const end = '<!--EndFragment--></body></html>'
const names = ['StartHTML', 'EndHTML', 'StartFragment', 'EndFragment'] as const

const headOf = (places: readonly number[]) =>
  ['Version:0.9', ...names.map((name, at) => `${name}:${String(places[at]).padStart(10, '0')}`), ''].join(
    '\r\n',
  )

/** Copied HTML has a head that tells where it begins and ends, counted in bytes. */
export function toHtmlFormat(html: string) {
  const start = headOf([0, 0, 0, 0]).length
  const fragment = start + begin.length
  const fragmentEnd = fragment + Buffer.byteLength(html)
  return headOf([start, fragmentEnd + end.length, fragment, fragmentEnd]) + begin + html + end
}

/** The fragment alone. Text without a head stays as it is. */
export function fromHtmlFormat(copied: string) {
  const placeOf = (name: string) => Number(new RegExp(`^${name}:(\\d+)`, 'm').exec(copied)?.[1] ?? Number.NaN)
  const [start, stop] = [placeOf('StartFragment'), placeOf('EndFragment')]
  return start < stop ? Buffer.from(copied).subarray(start, stop).toString() : copied
}
