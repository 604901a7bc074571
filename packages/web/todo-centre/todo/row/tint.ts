const hex = /^#(?:([\da-f])([\da-f])([\da-f])|([\da-f]{2})([\da-f]{2})([\da-f]{2}))$/i

/** A colour that a service gave, with that opacity; nothing for what is no such colour. */
export function withOpacity(colour = '', opacity = 1): string | undefined {
  const text = colour.trim()
  if (/^rgba\([\d\s.,%]+\)$/.test(text)) return text
  if (/^rgb\([\d\s.,%]+\)$/.test(text)) return text.replace('rgb', 'rgba').replace(')', `, ${opacity})`)
  const [, ...digits] = hex.exec(text) ?? []
  const parts = digits.filter(Boolean).map(part => parseInt(part.length === 1 ? part + part : part, 16))
  return parts.length ? `rgba(${parts.join(', ')}, ${opacity})` : undefined
}
