import DOMPurify from 'dompurify'
import { logger } from '#common/logger'

const options = {
  USE_PROFILES: { html: true },
  // Markup from outside is content: it neither restyles the page nor asks for input.
  FORBID_TAGS: ['style', 'form', 'input', 'button', 'textarea', 'select', 'option', 'dialog'],
  // Cards and notices carry attributes of their own, which the views that draw them read.
  ADD_ATTR: (name: string) => !name.startsWith('on'),
  ALLOWED_URI_REGEXP: /^(?!(?:javascript|vbscript|data(?!:image\/)):)/i,
}

function escape(text: string) {
  const holder = document.createElement('div')
  holder.textContent = text
  return holder.innerHTML
}

/** Makes markup from outside safe to show. Whatever is no text comes back as it is. */
export function xssFilter<Value>(markup: Value): Value extends string ? string : Value
export function xssFilter(markup: unknown) {
  if (typeof markup !== 'string' || !/[<&]/.test(markup)) return markup
  try {
    return DOMPurify.sanitize(markup, options)
  } catch (error) {
    logger.error({ message: '标签过滤失败', extra: { error } })
    return escape(markup)
  }
}
