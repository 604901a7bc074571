import { vuexBridge } from './vuexBridge'

export { type LanguageTable, translate } from './translate'

export const LanguageType = { TYPE_EN_US: 'en_US', TYPE_ZH_CN: 'zh_CN', TYPE_ZH_TW: 'zh_TW' } as const

/** A text in the page's language. */
export const lang = vuexBridge.getLang
