import { type Time, formatBriefTime } from '#common/dateText'
import { getLang } from '#common/language'

/** Names what stands in brackets, as codes of expressions do, in the user's language. */
export const langFilter = (text = '') =>
  text.replace(/\[([^[\]]+)\]/g, (_, name: string) => `[${getLang(name)}]`)

export const formatMsgTime = (time: Time, brief = true) => (time ? formatBriefTime(time, { brief }) : '')
