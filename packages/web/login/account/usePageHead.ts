import { computed, ref } from 'vue'
import { clientSession } from '#common/clientSession'
import { fieldsOf, fromJson } from '#common/json'
import { lang } from '#common/language'
import { productConstants } from '#common/product'
import { storedValues } from '#common/storage'
import { pictures, useCommonStore } from '#web/base'

const ownTitle = () => `${lang('欢迎来到').trim()} ${productConstants.appName}`

/** What stands above the form: the tenant's logo and words, or the face of whoever signed in here before. */
export function usePageHead() {
  const common = useCommonStore()
  const banner = storedValues.loginBanner()?.logoBanner
  const username = ref('')

  const title = computed(() => {
    const alias = common.language.alias || 'zh_CN'
    const own = fieldsOf(fromJson(banner?.title ?? ''))[alias]
    return typeof own === 'string' && own ? own : ownTitle()
  })

  const account = computed(() => {
    const accounts = clientSession.avatarInfo() ?? {}
    return Object.hasOwn(accounts, username.value) ? accounts[username.value] : undefined
  })

  return {
    logo: banner?.icon || pictures.logo,
    title,
    username,
    account,
    changeAvatar: (name: string) => void (username.value = name),
  }
}
