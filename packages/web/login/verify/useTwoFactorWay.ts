import { computed, onScopeDispose, shallowRef } from 'vue'
import { pageActions } from '#common/pageActions'
import { isError, serviceApi } from '#http'
import type { LoginReply } from '#http/loginRecords'
import { Toast, oneAtATime } from '#web/base'
import type { DoubleLoginInfo, WayProps } from './doubleLogin'

/** What a way sends as proof. */
interface Proof {
  countryCode?: string
  username?: string
  sessid?: string
  verifCode?: string
  mfaCode?: string
  verifyId?: string
}

/** Opens a page of the service, if it has named one. */
export function openPage(url?: string, use?: 'systemBrowser') {
  if (url) void pageActions.openLink({ url, use }).catch(() => {})
}

/** What all ways of proving oneself a second time have in common. */
export function useTwoFactorWay(
  currentDoubleLoginType: string,
  props: WayProps,
  loginSuccess: (reply: LoginReply) => void,
) {
  const resultInfo = shallowRef<DoubleLoginInfo>()
  let isOver = false
  onScopeDispose(() => (isOver = true))

  /** Asks how things stand with this way. Answers with nothing when that cannot be told. */
  async function getTabInfo() {
    const { doubleType, doubleToken } = props
    const reply = await serviceApi.login.getCurrentDoubleLogin<DoubleLoginInfo>({
      doubleType,
      doubleToken,
      currentDoubleLoginType,
    })
    if (isOver) return undefined
    if (isError(reply)) return void Toast(reply.response.message)
    return (resultInfo.value = reply)
  }

  function verify(proof: Proof) {
    const { doubleToken, doubleType, qzInfo, transmitData } = props
    return serviceApi.login.doubleFactorVerify(
      { currentDoubleLoginType, doubleToken, isAutoLogin: transmitData?.isAutoLogin, ...proof },
      { doubleType, qzInfo },
    )
  }

  /** A poll asks again and again by itself, and so says nothing of refusals. */
  async function handleLogin(proof: Proof, { isPoll = false } = {}) {
    const reply = await verify(proof)
    if (isOver) return reply
    if (!isError(reply)) loginSuccess(reply)
    else if (!isPoll) Toast(reply.response.message)
    return reply
  }

  const [prove, loading] = oneAtATime((proof: Proof) => handleLogin(proof))

  return {
    loading,
    resultInfo,
    /** Absent until the first answer. */
    initFlag: computed(() => resultInfo.value?.initFlag),
    getTabInfo,
    /** By itself, again and again. */
    poll: (proof: Proof) => handleLogin(proof, { isPoll: true }),
    prove,
  }
}
