function isElement(name: string) {
  try {
    return !(document.createElement(name) instanceof HTMLUnknownElement)
  } catch {
    return false
  }
}

/** Without attributes, or with values for them. */
const tag = /^<\/?([a-z][^\s/>]*)(?:\s[^>]*=[^>]*|\s*\/?)>/i

/** People write "<R&D>" and "a<b" into their texts: what is no tag of an element is text. */
export const withPlainBrackets = (markup: string) =>
  markup.replace(/<(?!!--)/g, (sign, at: number) => {
    const [, name] = tag.exec(markup.slice(at)) ?? []
    return name && isElement(name) ? sign : '&lt;'
  })
