/*
 * Decides from a tab's id and count whether it carries a dot, a number or nothing, never both. A
 * count not known yet stands for 0.
 */
import { DigestFilter } from '#common/constants'
import type { ConversationCategory } from '#common/records'

const withDot = new Set<string>([DigestFilter.AT_ME, DigestFilter.FOLLOW])
const withoutMark = new Set<string>([DigestFilter.ALL, DigestFilter.SUBSCRIPTION])

type Tab = Pick<ConversationCategory, 'id'>

/** Some tabs only tell that there is something. */
export const hasDot = ({ id }: Tab, count = 0): boolean => withDot.has(id) && count > 0
export const hasNumber = ({ id }: Tab, count = 0): boolean =>
  count > 0 && !withDot.has(id) && !withoutMark.has(id)
