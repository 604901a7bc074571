const names: Record<string, string> = { lt: '<', gt: '>', amp: '&', quot: '"', apos: "'" }

export const plain = (text: string) =>
  text.replace(/&(?:#x([\da-f]+)|#(\d+)|(\w+));/gi, (sign, hex?: string, code?: string, name?: string) => {
    if (name) return names[name] ?? sign
    return String.fromCodePoint(hex ? Number.parseInt(hex, 16) : Number(code))
  })

/** What stands in all elements of that name, one after the other. */
export const textsIn = (xml: string, name: string): string =>
  [...xml.matchAll(new RegExp(`<${name}(?: [^>]*)?>([^<]*)</${name}>`, 'g'))]
    .map(([, text = '']) => plain(text))
    .join('')

/** Of elements, those without content too: what they say of themselves, and what is in them. */
export const elements = (xml: string, name: string): { whole: string; about: string; content: string }[] =>
  [...xml.matchAll(new RegExp(`<${name}\\b([^>]*?)(?:/>|>([^]*?)</${name}>)`, 'g'))].map(
    ([whole, about = '', content = '']) => ({ whole, about, content }),
  )

export const attribute = (about: string, name: string): string =>
  new RegExp(` ${name}="([^"]*)"`).exec(about)?.[1] ?? ''
