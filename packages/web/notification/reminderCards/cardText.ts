import { type Fields, fieldsOf, readFields, textOf } from '#common/json'
import { lang } from '#common/language'
import { vuexBridge } from '#common/vuexBridge'

/** A text of a card in the user's language; an empty translation counts as missing. */
export function cardText(text: unknown, { isTranslated = false } = {}): string {
  const { defaultText, i18n } = fieldsOf(text)
  const own = textOf(readFields(i18n)[vuexBridge.getLanguage().alias ?? ''])
  const usual = textOf(defaultText)
  return own || (isTranslated && usual ? lang(usual) : usual)
}

export const isStruckThrough = (text: unknown): boolean => fieldsOf(text).isShowDeleteLine === true

/** "${name}" is filled from the card; a name that it does not have stays. */
export const fillPlaceholders = (address: string, zone: Fields): string =>
  address.replace(/\$\{(\w+)\}/g, (whole, name: string) =>
    Object.hasOwn(zone, name) ? textOf(zone[name]) : whole,
  )
