import { computed, reactive, ref, watch } from 'vue'
import { clientSession } from '#common/clientSession'
import { lang } from '#common/language'
import { logger } from '#common/logger'
import { newestRequest } from '#common/newestRequest'
import { productConstants } from '#common/product'
import { isEmail, isPhoneNumber } from '#common/text'
import { isError, serviceApi } from '#http'
import type { DoubleType } from '#http/loginRecords'
import { Toast, useCommonStore } from '#web/base'
import { failureText } from '../parts/failureText'
import { loadSurely } from '../parts/loadSurely'
import { useCodeCountdown } from '../parts/useCodeCountdown'
import type { AccountFormRecord } from '../types'

export interface AccountFormOptions {
  loading: boolean
  enableEditUsername: boolean
  doubleToken: string
  doubleType: DoubleType
  msgForm?: { username: string; countryCodeCur: string; usernameMobileModel: boolean }
  verifyType: string
}

/** Which ways the build offers. */
const offers = {
  password: !!productConstants.loginWayPwd,
  phone: !!productConstants.loginWayPhone,
  code: !!productConstants.loginWayMsg,
}

const looksLikeEmail = (name: string) => /@.*\./.test(name)
/** Codes always go to phones first. */
const offersMobile = (isCodeMode: boolean) => isCodeMode || offers.phone

function startRecord({ msgForm, verifyType }: AccountFormOptions): AccountFormRecord {
  const saved = clientSession.getLogonUser() ?? {}
  const needsCode = verifyType === '9' || (offers.code && !offers.password && !offers.phone)
  const isCodeMode = needsCode || (offers.code && saved.showVerificationCode === true)
  const isMobile = saved.usernameMobileModel !== false && offersMobile(isCodeMode)
  return {
    username: (isMobile ? saved.mobile : saved.email) ?? '',
    countryCodeCur: saved.country_code ?? '',
    usernameMobileModel: isMobile,
    ...msgForm,
    password: '',
    verifCode: '',
    sessid: '',
    showVerificationCode: isCodeMode,
  }
}

/** State and rules of the form that asks for a name with a password or a code. */
export function useAccountForm(
  options: AccountFormOptions,
  emit: { submit: (form: AccountFormRecord) => void; updateAvatar: (username: string) => void },
) {
  const form = reactive(startRecord(options))
  const countries = ref<{ code: string; name: string }[]>([])
  const code = useCodeCountdown()
  const codeRequest = newestRequest()
  let isCodeRequested = false
  /** Sent off before the reply to its request was there: a message to the phone can be quicker. */
  let earlyCode = ''

  function initGetCode() {
    codeRequest.drop()
    isCodeRequested = false
    code.reset()
  }

  function initLoginMethods() {
    if (!options.enableEditUsername) return
    form.usernameMobileModel = offersMobile(form.showVerificationCode) && !looksLikeEmail(form.username)
  }

  watch(
    () => form.username,
    username => {
      if (looksLikeEmail(username)) form.usernameMobileModel = false
      // with a code there is no button that leads back from addresses to numbers
      else if (!username && form.showVerificationCode) initLoginMethods()
      initGetCode()
      emit.updateAvatar(username)
    },
    { flush: 'sync', immediate: true },
  )
  watch(
    () => form.showVerificationCode,
    () => {
      initGetCode()
      initLoginMethods()
    },
    { flush: 'sync' },
  )

  /** The same failure is told once. */
  let isTold = false

  async function initCountryCodeList() {
    if (countries.value.length) return true
    const reply = await serviceApi.login.getCountryCode()
    if (isError(reply)) {
      if (!isTold) Toast(failureText(reply))
      isTold = true
      return reply
    }
    countries.value = (reply ?? []).flatMap(record =>
      Object.entries(record).map(([code, name]) => ({ code, name })),
    )
    form.countryCodeCur ||= countries.value[0]?.code ?? ''
    return true
  }

  function onChangeUsernameModel() {
    form.usernameMobileModel = !form.usernameMobileModel
    form.username = ''
    initGetCode()
  }

  function clearName() {
    Object.assign(form, { username: '', password: '', verifCode: '' })
  }

  function nameProblem() {
    const { username, usernameMobileModel: isMobile } = form
    if (!username) return isMobile ? '请输入手机号' : '请输入邮箱'
    if (isMobile && !isPhoneNumber(username)) return '请输入正确的手机号'
    if (!isMobile && !isEmail(username)) return '请输入正确的邮箱'
  }

  function requestCode() {
    const { username, countryCodeCur: countryCode, usernameMobileModel: isMobile } = form
    const { verifyType: type, doubleToken, doubleType } = options
    if (!isMobile) return serviceApi.login.sendEmailVerifyCode({ username, type })
    return serviceApi.login.sendMobileVerifyCode({ username, countryCode, type, doubleToken, doubleType })
  }

  /** Copied names and codes bring blanks along that nobody sees, and numbers are written in groups. */
  function trim() {
    const name = form.username.trim()
    const isNumber = form.usernameMobileModel && isPhoneNumber(name)
    form.username = isNumber ? name.replace(/\D/g, '') : name
    form.verifCode = form.verifCode.trim()
  }

  async function getCode() {
    trim()
    const problem = nameProblem()
    if (problem) return Toast(lang(problem))
    if (code.isGettingCode.value) return
    const isWanted = codeRequest.begin()
    code.start()
    isCodeRequested = true
    earlyCode = ''
    const reply = await requestCode()
    if (!isWanted()) return
    isCodeRequested = false
    if (isError(reply)) {
      initGetCode()
      return Toast(failureText(reply))
    }
    form.sessid = reply?.sessionId ?? ''
    const account = `${form.username.slice(0, 3)}****`
    logger.info({ message: '获取验证码', extra: { account, sessid: form.sessid } })
    if (earlyCode && earlyCode === form.verifCode) submitForm()
  }

  const secret = computed(() => (form.showVerificationCode ? form.verifCode : form.password))

  function submitProblem() {
    if (!form.username) return '请填写手机号或邮箱'
    if (!secret.value) return '请填写密码或验证码'
    if (!form.showVerificationCode) return undefined
    if (code.firstGetCode.value) return '请先获取验证码'
    if (!form.sessid && !isCodeRequested) return '验证码错误'
  }

  function submitForm() {
    if (options.loading) return
    trim()
    const problem = submitProblem()
    if (problem) Toast(lang(problem))
    else if (form.showVerificationCode && isCodeRequested) earlyCode = form.verifCode
    else emit.submit({ ...form })
  }

  if (options.enableEditUsername) {
    loadSurely(initCountryCodeList)
    // the client may have been started before the network was there
    const common = useCommonStore()
    watch(
      () => common.onLine,
      isBack => void (isBack && initCountryCodeList()),
    )
  }

  return {
    form,
    countries,
    code,
    changeModelVisible: computed(
      () => options.enableEditUsername && !form.showVerificationCode && offers.password && offers.phone,
    ),
    showChangeMsgModel: offers.code && (offers.password || offers.phone),
    canSubmit: computed(() => !!form.username.trim() && !!secret.value),
    onChangeUsernameModel,
    onSwitchAccountCode: () => void (form.showVerificationCode = !form.showVerificationCode),
    clearName,
    getCode,
    submitForm,
  }
}
