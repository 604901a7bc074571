import { vuexBridge } from '#common/vuexBridge'
import { EXPRESSION_IMAGES } from '#web/base'

/** Codes of expressions are typed in the user's language and travel in the source texts' one. */
export function inSourceLanguage(text: string): string {
  if (!text.includes('[')) return text
  const sources = new Map(
    Object.entries(vuexBridge.getLanguage())
      .filter(([source]) => Object.hasOwn(EXPRESSION_IMAGES, source))
      .map(([source, shown]) => [shown, source]),
  )
  return text.replace(/\[[^[\]]*\]/g, code => sources.get(code) ?? code)
}
