import { isSchemeLink } from '#constant/ownScheme'

const openSchemes = /^(https?|mailto|tel|sms):/i

/**
 * What others have written may be opened: a bare host name is a web address, mail and calls wait for the user, and the
 * client itself asks him. Any other scheme could start a program of this computer.
 */
export function openAddress(address: string): string | undefined {
  const given = address.trim()
  if (openSchemes.test(given) || isSchemeLink(given)) return given
  return /^[a-z][\w+.-]*:(?!\d)/i.test(given) ? undefined : `https://${given}`
}
