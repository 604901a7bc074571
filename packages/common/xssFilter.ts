import createPurifier, { type Config, type DOMPurify } from 'dompurify'
import { logger } from './logger'
import { htmlEscape } from './text'

const config: Config & { RETURN_TRUSTED_TYPE: false } = {
  // addresses of other programs may stand in links; those that run code or carry data may not
  ALLOW_UNKNOWN_PROTOCOLS: true,
  RETURN_TRUSTED_TYPE: false,
}

const carriesCode = /^(on|srcdoc$|formaction$|action$)/
const runsCode = /^[\s\p{C}]*(\w+script|data)[\s\p{C}]*:/iu

function connect() {
  const purifier = createPurifier(globalThis.window)
  // the client's own markup marks its elements with attributes that no standard knows
  purifier.addHook('uponSanitizeAttribute', (_, attribute) => {
    const { attrName, attrValue, allowedAttributes } = attribute
    if (allowedAttributes[attrName]) return
    attribute.forceKeepAttr = !carriesCode.test(attrName) && !runsCode.test(attrValue)
  })
  return purifier
}

let purifier: DOMPurify | undefined

/**
 * Markup from outside without anything that could run: scripts, handlers, comments and script addresses. When
 * it cannot be cleaned it comes back as text.
 */
export function xssFilter<Value>(markup: Value): Value | string {
  if (typeof markup !== 'string') return markup
  try {
    purifier ??= connect()
    if (purifier.isSupported) return purifier.sanitize(markup, config)
  } catch (error) {
    logger.error({ message: '富文本过滤失败', extra: { error } })
  }
  return htmlEscape(markup)
}
