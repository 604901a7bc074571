import { onBeforeUnmount, onMounted, ref } from 'vue'
import { clientSession } from '#common/clientSession'
import { lang } from '#common/language'
import { newestRequest } from '#common/newestRequest'
import { askShell, closeLoadingView } from '#common/shell'
import { signInTokenOf } from '#common/signInLink'
import type { DisplaySet } from '#common/userInfo'
import { isError, serviceApi } from '#http'
import { type LoginReply, noticeOf } from '#http/loginRecords'
import { isAgreed, useBusEvents } from '#web/base'
import { showRefusal } from './errorBox'
import { isUnreachable } from './outcome'
import { askWithToken, savedDisplaySet } from './signInAgain'
import type { LoginPage, useSignIn } from './useSignIn'

type SignIn = Pick<ReturnType<typeof useSignIn>, 'currentPage' | 'settle'>

const linkKey = { key: 'app-scheme-url' }
/** Who comes back by himself when nobody signs in. */
function returningMember() {
  const user = clientSession.getLogonUser()
  return user?.isAutoLogin && user.token ? { ...user, token: user.token } : undefined
}

/** Any web page can lead to a link that signs its reader in as somebody else, who then reads what he writes. */
async function mayTakePlace({ baseUserInfo }: LoginReply) {
  const member = returningMember()
  if (!member || !baseUserInfo || String(baseUserInfo.memberId) === member.member_id) return true
  closeLoadingView()
  const names = { name: baseUserInfo.userName, user: member.name }
  return isAgreed({
    title: lang('切换账号'),
    message: lang('您打开的链接会以“<%=name%>”的身份登录，而不是“<%=user%>”。是否切换？', names),
    btnOkText: lang('切换'),
  })
}

const formPage = (page: LoginPage): DisplaySet['currentPage'] => (page === 'qrcode' ? page : 'account')

/** Signs in without the user: with the token of a link, else with the one that the last sign-in left. */
export function useAutomaticSignIn({ currentPage, settle }: SignIn, focusForm: () => void) {
  /** "failed": the service could not be reached, and the same may work later. */
  const state = ref<'' | 'running' | 'failed'>('')
  const attempt = newestRequest()
  let tokenAtWork = ''

  const displaySet = () => ({ ...savedDisplaySet(), currentPage: formPage(currentPage.value) })

  /** Only the newest attempt counts: a link that comes meanwhile wins. */
  function begin() {
    state.value = 'running'
    return attempt.begin()
  }

  function giveUp() {
    attempt.drop()
    state.value = ''
  }

  async function automaticLogin(accessToken: string) {
    const isNewest = begin()
    const repeat = () => askWithToken(accessToken)
    const answer = await repeat()
    if (!isNewest()) return
    await settle(answer, { displaySet: displaySet(), repeat })
    if (isNewest()) state.value = isUnreachable(answer) ? 'failed' : ''
  }

  /** Two readers may find the same link, and who waits opens it again: its token works once, and starts one sign-in. */
  async function onLoginByToken(token: string) {
    // a later start would find it
    void askShell('store-remove', linkKey).catch(() => {})
    if (token === tokenAtWork) return
    tokenAtWork = token
    await signInWithLink(token).finally(() => {
      if (tokenAtWork === token) tokenAtWork = ''
    })
  }

  async function signInWithLink(shortVltAccessToken: string) {
    const isNewest = begin()
    const repeat = () => serviceApi.login.shortTokenLogin({ shortVltAccessToken })
    const answer = await repeat()
    const staysHimself = !isError(answer) && isNewest() && !(await mayTakePlace(answer))
    if (!isNewest()) return
    if (staysHimself) return signInWithSavedToken()
    if (isError(answer) && !noticeOf(answer)) {
      closeLoadingView()
      showRefusal(answer, returningMember() ? signInWithSavedToken : focusForm)
    } else await settle(answer, { displaySet: displaySet(), repeat })
    if (isNewest()) state.value = ''
  }

  async function signInWithSavedToken() {
    const member = returningMember()
    if (member) return automaticLogin(member.token)
    giveUp()
    closeLoadingView()
  }

  async function judgeAutoLogin() {
    const link = await askShell('store-get', linkKey).catch(() => undefined)
    const token = signInTokenOf(link)
    if (token) return onLoginByToken(token)
    // a link may have come by the other road meanwhile
    if (!state.value) await signInWithSavedToken()
  }

  useBusEvents({ onLoginByToken })
  onMounted(() => void judgeAutoLogin())
  onBeforeUnmount(giveUp)

  return { state, retry: signInWithSavedToken, giveUp }
}
