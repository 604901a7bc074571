import DOMPurify from 'dompurify'
import { logger } from './logger'
import { remembered } from './remembered'
import { htmlEscape } from './text'

const options = {
  USE_PROFILES: { html: true },
  // Markup from outside is content: it neither restyles the page nor asks for input.
  FORBID_TAGS: ['style', 'form', 'input', 'button', 'textarea', 'select', 'option', 'dialog'],
  // Cards and notices carry attributes of their own, which the views that draw them read.
  ADD_ATTR: (name: string) => !name.startsWith('on'),
  ALLOWED_URI_REGEXP: /^(?!(?:javascript|vbscript|data(?!:image\/)):)/i,
}

const clean = remembered(markup => DOMPurify.sanitize(markup, options), 300)

/**
 * Makes markup from outside safe to show: no scripts, handlers, comments or script addresses. What is no text
 * comes back as it is; what cannot be cleaned comes back as text.
 */
export function xssFilter<Value>(markup: Value): Value extends string ? string : Value
export function xssFilter(markup: unknown) {
  if (typeof markup !== 'string' || !/[<&]/.test(markup)) return markup
  try {
    // without a document it would hand everything back uncleaned
    if (DOMPurify.isSupported) return clean(markup)
  } catch (error) {
    logger.error({ message: '标签过滤失败', extra: { error } })
  }
  return htmlEscape(markup)
}
