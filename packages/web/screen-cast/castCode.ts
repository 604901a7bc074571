/** Where a code leads: to a receiver in this network, or to a room of the meeting provider. */
export const CastRoute = { BIJIE: 'bijie', TENCENT: 'tencent' } as const
export type CastRoute = (typeof CastRoute)[keyof typeof CastRoute]

const mostSigns = 12

export const stripCastCode = (text: string): string => text.replace(/\s/g, '')

export function getCastRoute(text: string): CastRoute | '' {
  const code = stripCastCode(text)
  if (/^\d{4}$/.test(code)) return CastRoute.BIJIE
  return /^[A-Z]{6}$/.test(code) ? CastRoute.TENCENT : ''
}
export const isValidCastCode = (text: string): boolean => getCastRoute(text) !== ''

/** As users read it: capitals, in groups of three. Receivers in this network have short codes of digits. */
export function formatCastCode(text: string, route?: CastRoute): string {
  const foreign = route === CastRoute.BIJIE ? /\D/g : /[^a-z\d]/gi
  const code = text.replace(foreign, '').toUpperCase().slice(0, mostSigns)
  return /^\d{1,4}$/.test(code) ? code : code.replace(/(.{3})(?=.)/g, '$1 ')
}
