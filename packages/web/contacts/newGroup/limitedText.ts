import { debounceCall } from '#common/calls'
import { lang } from '#common/language'
import { Toast } from '#web/base'

export const longest = { name: 200, introduction: 20 }

/** Half of a character outside the basic plane is none. */
const cut = (text: string, max: number) => text.slice(0, max).replace(/[\uD800-\uDBFF]$/, '')

/** Cuts what is too long, and says so once the user pauses. */
export function textLimit() {
  const tell = debounceCall((max: number) => void Toast(lang('已达到<%=max%>个字符的上限', { max })), 500)
  return (text: string, max: number): string => {
    if (text.length >= max) tell(max)
    return cut(text, max)
  }
}
