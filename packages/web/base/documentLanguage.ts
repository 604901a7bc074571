import { watch } from 'vue'
import { useCommonStore } from './store/common'

/** Readers that speak, and the choice of fonts, go by what the document says of its language. */
export function followLanguage() {
  const common = useCommonStore()
  watch(
    () => common.language.alias || 'zh_CN',
    alias => void (document.documentElement.lang = alias.replace('_', '-')),
    { immediate: true },
  )
}
