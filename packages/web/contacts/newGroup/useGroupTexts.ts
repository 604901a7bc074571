import { computed, ref } from 'vue'
import { debounceCall } from '#common/calls'
import { lang } from '#common/language'
import { Toast } from '#web/base'

const longest = { name: 200, introduction: 20 }

/** Half of a character outside the basic plane is none. */
const cut = (text: string, max: number) => text.slice(0, max).replace(/[\uD800-\uDBFF]$/, '')

/** Name and introduction. What is too long is cut, and the user is told once he pauses. */
export function useGroupTexts(usualName: () => string) {
  const tell = debounceCall((max: number) => void Toast(lang('已达到<%=max%>个字符的上限', { max })), 500)
  function limited(text: string, max: number) {
    if (text.length >= max) tell(max)
    return cut(text, max)
  }

  /** What the user wrote himself. */
  const changeGroupName = ref<string>()
  const introduction = ref('')
  return {
    groupName: computed({
      get: () => changeGroupName.value ?? usualName(),
      set: name => (changeGroupName.value = limited(name, longest.name)),
    }),
    groupIntroduce: computed({
      get: () => introduction.value,
      set: text => (introduction.value = limited(text, longest.introduction)),
    }),
    /** An emptied name gives way to the usual one. */
    nameAgain: () => void (changeGroupName.value ||= undefined),
  }
}
