import { ref } from 'vue'
import { appConfig } from '#common/appConfig'
import { clientSession } from '#common/clientSession'
import { fieldsOf, fromJson } from '#common/json'
import { lang } from '#common/language'
import { productConstants } from '#common/product'
import { htmlEscape } from '#common/text'
import { serviceApi } from '#http'
import { cleanCacheConfirm, useCommonStore } from '#web/base'
import { loadSurely } from '../parts/loadSurely'

export interface Clause {
  name: string
  url: string
}

/** Names come as JSON, by language: an alias or the beginning of one, in small letters. */
function nameIn(names: string, alias: string) {
  const found = Object.entries(fieldsOf(fromJson(names))).find(([language]) =>
    alias.toLowerCase().includes(language),
  )
  return typeof found?.[1] === 'string' ? found[1] : ''
}

/** The terms that whoever signs in with an account agrees to. */
export function useTerms(focusSubmit: () => void) {
  const { registrationTermsUrl, privacyPolicyUrl } = appConfig.agreementClause
  const terms = ref<Clause>({ name: lang('注册协议'), url: registrationTermsUrl })
  const privacy = ref<Clause>({ name: lang('隐私协议'), url: privacyPolicyUrl })
  const saved = clientSession.getLogonUser()
  const agreementCheck = ref(!!saved?.isAutoLogin && !!saved.token)

  async function loadClauses() {
    const language = useCommonStore().language.alias || 'zh_CN'
    let outcome: unknown
    await serviceApi.login.getPrivacyClause({
      id: productConstants.appModelId,
      language,
      success(clauses) {
        outcome = true
        for (const { type, name, url } of clauses ?? []) {
          const clause = type === 1 ? privacy : terms
          // a link without a name could not be seen
          clause.value = { name: nameIn(name, language) || clause.value.name, url }
        }
      },
      error: reason => void (outcome = reason),
    })
    return outcome
  }
  loadSurely(loadClauses)

  /** Whether the form may go out. If not, the user is asked to agree, and sends it again himself. */
  function hasAgreed() {
    if (agreementCheck.value) return true
    const names = `${terms.value.name}${lang('和')}${privacy.value.name}`
    cleanCacheConfirm({
      title: lang('提示'),
      message: htmlEscape(lang('请您仔细阅读并确认同意') + names),
      saveBtnText: lang('同意'),
      success() {
        agreementCheck.value = true
        focusSubmit()
      },
    })
    return false
  }

  return { terms, privacy, agreementCheck, hasAgreed }
}
