/*
 * Turns a watermark's settings and a user into an SVG tile. watermarkText resolves the
 * comma-separated keys into one line of text, and watermarkTile draws a given text, turned and
 * coloured, in a picture of 300 by 300. The two share nothing but the settings.
 */
import { formatTimestamp } from '#common/dateText'
import { htmlEscape } from '#common/text'
import type { UserInfo } from '#common/userInfo'
import type { WatermarkConfig } from '#http/common'

export type WatermarkLook = NonNullable<WatermarkConfig['data']>

const texts: Record<string, (user: UserInfo, look: WatermarkLook) => string | undefined> = {
  tenant: user => user.qz_name,
  usercode: user => user.userCode,
  username: user => user.name,
  date: () => formatTimestamp(Date.now(), 'yyyy-MM-dd'),
  mobile: user => user.mobile,
  mobileLast4: user => user.mobile?.slice(-4),
  custom: (_user, look) => look.customText,
}

/**
 * Only own keys of the table count, so a name such as toString finds nothing. A key without a
 * value still leaves its space: 'username,foo' for Ann gives 'Ann' and two spaces.
 */
export const watermarkText = (user: UserInfo, look: WatermarkLook) =>
  (look.enableKeys ?? '')
    .split(',')
    .map(key => `${(Object.hasOwn(texts, key) && texts[key]?.(user, look)) || ''} `)
    .join('')

/** One sign that markup cannot hold, and no tile would show at all. */
const safe = (text: unknown) =>
  htmlEscape(String(text ?? '').replace(/[^\t\n\r\u0020-\uD7FF\uE000-\uFFFD\u{10000}-\u{10FFFF}]/gu, ''))

/** The picture that is repeated over the whole page. */
export function watermarkTile(text: string, { size, angle, color, opaque }: WatermarkLook) {
  // The angle changes its sign, since CSS turns clockwise for positive degrees: 30 becomes
  // rotate(-30deg).
  const paragraph = [
    'display: flex; align-items: center; width: 300px; height: 300px; margin: 0; text-align: center',
    `transform: rotate(${-Number(angle ?? 0)}deg)`,
    `font-size: ${Number(size ?? 14)}px`,
  ].join('; ')
  // A percentage becomes a fraction: 15 gives 0.15.
  const span = `color: ${safe(color)}; opacity: ${Number(opaque ?? 0) / 100}`
  return `<svg xmlns="http://www.w3.org/2000/svg" width="300" height="300" viewBox="0 0 300 300">
<foreignObject width="100%" height="100%"><body xmlns="http://www.w3.org/1999/xhtml" style="margin: 0">
<p style="${paragraph}"><span style="${span}">${safe(text)}</span></p></body></foreignObject></svg>`
}
