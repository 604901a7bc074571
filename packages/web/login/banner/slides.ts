import { isRecord } from '#common/json'
import { storedValues } from '#common/storage'

export interface Slide {
  /** Address of the picture. */
  src: string
  /** Simple markup. */
  title: string
  content: string
}

const textOf = (value: unknown) => (typeof value === 'string' ? value : '')

/** The pictures that the tenant of the last sign-in wants to see here. */
export function tenantSlides(stored: unknown = storedValues.loginBanner()?.loginBanner): Slide[] {
  if (!Array.isArray(stored)) return []
  return stored
    .filter(isRecord)
    .map(({ src, title, content }) => ({ src: textOf(src), title: textOf(title), content: textOf(content) }))
    .filter(({ src }) => /^(https?:\/\/|data:image\/)/i.test(src))
}
