import { closeLoadingView } from '#common/shell'
import { ref, shallowRef } from 'vue'
import { clientSession } from '#common/clientSession'
import { lang } from '#common/language'
import { logger } from '#common/logger'
import { pageActions } from '#common/pageActions'
import type { DisplaySet } from '#common/userInfo'
import { type ServiceError, isError } from '#http'
import {
  type DoubleLoginWay,
  type ExtendErrorMsg,
  type LoginReply,
  type NoticeButton,
  noticeOf,
} from '#http/loginRecords'
import { cleanCacheConfirm } from '#web/base'
import type { AccountFormRecord, Attempt, NewDevice, RepeatSignIn } from '../types'
import { completeSignIn } from './completeSignIn'
import { showFailure, showRefusal } from './errorBox'
import { isAccepted } from './outcome'
import { showNotice } from './showNotice'

/** The service knows the member, and not the device. */
const newDeviceCode = 100020014

export type LoginPage = 'account' | 'qrcode' | 'newequipment' | 'safeVerify'

interface SecondFactor {
  doubleLoginList: DoubleLoginWay[]
  doubleToken: string
  transmitData?: AccountFormRecord
}

/** Where all ways in meet: what their outcome means, and which page of the login view it leads to. */
export function useSignIn() {
  const currentPage = ref<LoginPage>(clientSession.getLogonUser()?.currentPage ?? 'account')
  const newDevice = shallowRef<NewDevice>({})
  const secondFactor = shallowRef<SecondFactor>({ doubleLoginList: [], doubleToken: '' })
  /** Waits for the second factor, or for the device to be confirmed. */
  let heldUp: Attempt = { displaySet: {} }
  /** The member is accepted, and the client is getting ready for him. */
  const isCompleting = ref(false)

  async function complete(reply: LoginReply, displaySet: DisplaySet, link?: string) {
    if (isCompleting.value) return
    isCompleting.value = true
    try {
      await completeSignIn(reply, displaySet, link)
    } catch (error) {
      logger.error({ message: '进入系统失败', extra: { error } })
      closeLoadingView()
      showFailure(lang('未能打开本机的账号数据，请重启客户端后再试'), 'LOCAL')
    } finally {
      isCompleting.value = false
    }
  }

  /** A refusal may come with a notice whose buttons lead on, but only an accepted sign-in can go on. */
  function pressButton({ type, url }: NoticeButton, reply: unknown, displaySet: DisplaySet) {
    const accepted = isAccepted(reply) ? reply : undefined
    if (type === 'continue' && accepted) void complete(accepted, displaySet)
    if (type !== 'link' || !url) return
    if (accepted) void complete(accepted, displaySet, url)
    else void pageActions.openLink({ url }).catch(() => {})
  }

  function askForSecondFactor({ doubleLoginList = [], doubleToken = '' }: ExtendErrorMsg, attempt: Attempt) {
    heldUp = attempt
    cleanCacheConfirm({
      title: lang('提示'),
      message: lang('为了您的账号安全，本次登录需要进行双因子认证'),
      success() {
        secondFactor.value = { doubleLoginList, doubleToken, transmitData: attempt.form }
        currentPage.value = 'safeVerify'
      },
    })
  }

  function handleErrorMsg(answer: LoginReply | ServiceError, attempt: Attempt) {
    closeLoadingView()
    const notice = noticeOf(answer)
    if (notice?.doubleLoginList?.length) return askForSecondFactor(notice, attempt)
    if (notice) return showNotice(notice, button => pressButton(button, answer, attempt.displaySet))
    if (isError(answer)) showRefusal(answer)
  }

  /** Ends when the main view is open, or when the user has to do something. */
  async function onLoginSuccessCallback(reply: LoginReply, displaySet: DisplaySet, repeat?: RepeatSignIn) {
    const refusal = Number(reply.errorCode ?? 0)
    if (refusal === newDeviceCode) {
      closeLoadingView()
      heldUp = { displaySet, repeat }
      newDevice.value = {
        accessToken: reply.accessTokenDto?.accessToken,
        userMobile: reply.baseUserInfo?.userMobile,
      }
      currentPage.value = 'newequipment'
      return
    }
    if (reply.sucessExtendFlag && noticeOf(reply)) return handleErrorMsg(reply, { displaySet, repeat })
    if (!refusal && isAccepted(reply)) return complete(reply, displaySet)
    closeLoadingView()
    if (refusal) showFailure(reply.errorMsg, reply.errorCode)
    else showFailure(lang('服务返回的数据不完整'), 'NO_TOKEN')
  }

  /** The outcome of a way in that has no page of its own. */
  async function settle(answer: LoginReply | ServiceError, attempt: Attempt) {
    if (isError(answer)) handleErrorMsg(answer, attempt)
    else await onLoginSuccessCallback(answer, attempt.displaySet, attempt.repeat)
  }

  return {
    currentPage,
    isCompleting,
    newDevice,
    secondFactor,
    onLoginSuccessCallback,
    handleErrorMsg,
    settle,
    onSecondFactorPassed: (reply: LoginReply) =>
      onLoginSuccessCallback(reply, heldUp.displaySet, heldUp.repeat),
    /** The device is known now: the sign-in that it held up goes out again. */
    async repeatHeldUp() {
      const attempt = heldUp
      const device = newDevice.value
      const isStillThere = () => currentPage.value === 'newequipment' && newDevice.value === device
      const answer = await attempt.repeat?.()
      // the user may have gone back meanwhile
      if (!isStillThere()) return
      if (answer) await settle(answer, attempt)
      // whatever came of it, the check is over, and its token spent
      if (!isStillThere()) return
      currentPage.value = attempt.displaySet.currentPage ?? 'account'
    },
  }
}
