import { computed, ref } from 'vue'
import { appConfig } from '#common/appConfig'
import { fieldsOf } from '#common/json'
import { lang } from '#common/language'
import { logger } from '#common/logger'
import { pageFlags } from '#common/pageFlags'
import { productConstants } from '#common/product'
import { isError, serviceApi } from '#http'
import { noticeOf } from '#http/loginRecords'
import { Toast, useCommonStore } from '#web/base'
import { loginSettingDialog } from '../settings/loginSettingDialog'
import type { useSignIn } from './useSignIn'

/** The service's own login page, in builds that have one: its path at the host that the client is set to. */
function webLoginAddress(setting: string) {
  const path = setting.replace(/^\w+:\/\/[^/?#]*/, '') || '/'
  return path.startsWith('http') ? path : appConfig.dovHost + path
}

const isYes = (value: unknown) => value === true || value === 'true'

/** Signing in on a web page, which hands over what proves it. */
export function useSingleSignOn({
  currentPage,
  settle,
}: Pick<ReturnType<typeof useSignIn>, 'currentPage' | 'settle'>) {
  const setting: string = productConstants.h5LoginURL
  const useH5Login = !!setting
  const ssoURL = ref(useH5Login ? webLoginAddress(setting) : '')

  async function handleUseSSO() {
    const reply = await serviceApi.login.getSSOLoginUrl()
    const address = isError(reply) ? undefined : reply?.ssoLoginUrl
    if (!address) return Toast(lang('SSO链接获取失败'))
    ssoURL.value = `${address}&locale=${useCommonStore().language.alias || 'zh_CN'}`
  }

  const closeSSO = () => void (ssoURL.value = '')

  async function signIn(given: Record<string, unknown>) {
    const isAutoLogin = isYes(given.isAutoLogin)
    if (useH5Login) pageFlags.clearWebCacheWhenLoginOut = Number(given.clearWebCacheWhenLoginOut) === 1
    const repeat = () =>
      useH5Login
        ? serviceApi.login.mobileShortTokenLogin({ ...given, isAutoLogin })
        : serviceApi.login.ssoLogin(given)
    const answer = await repeat()
    if (isError(answer) && !noticeOf(answer)) return Toast(answer.response.message)
    if (!useH5Login) closeSSO()
    await settle(answer, { displaySet: { isAutoLogin }, repeat })
  }

  /** Messages of the web page; it may send others, which are not for the client. */
  async function handleSSOLogin(message: unknown) {
    const { type, params } = fieldsOf(message)
    if (type !== 'SSO_LOGIN' && type !== 'SERVER_SETTING') return
    logger.info({ message: 'sso登录回调', extra: { type } })
    if (type === 'SERVER_SETTING') loginSettingDialog.show()
    else await signIn({ ...fieldsOf(params) })
  }

  return {
    ssoURL,
    useH5Login,
    /** The pages that a sign-in leads to lie over the web page. */
    isShown: computed(
      () => !!ssoURL.value && currentPage.value !== 'newequipment' && currentPage.value !== 'safeVerify',
    ),
    handleUseSSO,
    handleSSOLogin,
    closeSSO,
  }
}
