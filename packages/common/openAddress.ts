const openSchemes = /^(https?|mailto):/i

/** A bare host name is a web address; any other scheme could start a program of this computer. */
export function openAddress(address: string): string | undefined {
  const given = address.trim()
  if (openSchemes.test(given)) return given
  return /^[a-z][\w+.-]*:(?!\d)/i.test(given) ? undefined : `https://${given}`
}
