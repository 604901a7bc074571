import { type Ref, watch } from 'vue'
import { textOf } from '#common/json'
import { jxEnv } from '../environment'
import { getData, removeData, setData } from './values'

/** What a user leaves behind in this conversation. Others have their own, and so has he in another company. */
export function keptHere(name: string) {
  const { userId, tenantId } = jxEnv.settings ?? {}
  const key = [name, userId, tenantId, jxEnv.groupId ?? jxEnv.sysid].join('_')
  return {
    get: () => getData(key),
    set: (value: unknown) => setData(key, value),
    remove: () => removeData(key),
  }
}

/** What was typed and not asked yet outlives the page, which goes with a click beside its panel or into another chat. */
export function useKeptText(text: Ref<string>, name = 'typedText'): void {
  const kept = keptHere(name)
  text.value ||= textOf(kept.get())
  watch(text, typed => (typed ? kept.set(typed) : kept.remove()))
}
