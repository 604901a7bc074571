import { onBeforeUnmount, shallowReactive } from 'vue'
import { lang } from '#common/language'
import { logger } from '#common/logger'
import { pageActions } from '#common/pageActions'
import { Toast, isAgreed } from '#web/base'
import { checkTextUrlsSafety, hasLink } from '#web/shared/linkSafety'
import { sendLongTextAsFile } from '../files/uploadChatFiles'
import { type Outgoing, uploadTarget } from './deliver'
import { type Taken, leaveInOrder } from './leaveInOrder'

const longestText = 5000

interface Attempt {
  outgoing: Outgoing
  /** Empties the editor. Not for what was never in it. */
  take?: () => Taken
}

const mayGoAsFile = () =>
  isAgreed({ title: lang('提示'), message: lang('文本过长，是否转为文档发送到当前会话？') })

const isConfirmedOnPhone = () =>
  new Promise<boolean>(answer => {
    pageActions
      .openSafeGuardDialog({
        businessScene: 'UNKNOWN_RISK_SESSION',
        callback: () => answer(true),
        closed: () => answer(false),
      })
      .catch((error: unknown) => {
        logger.error({ message: '打开手机确认窗口失败', extra: { error } })
        answer(false)
      })
  })

/**
 * Sends what was written. Until its links are checked a text waits outside the editor, where the user writes on, and
 * comes back when it may not leave. `hold` keeps it meanwhile and returns what lets go of it.
 */
export function useSending(openId: () => string, hold: (outgoing: Outgoing) => () => void) {
  /** By conversation: the text, and what it waits for. */
  const waiting = shallowReactive(new Map<string, { text: string; isChecking: boolean }>())
  let isGone = false
  onBeforeUnmount(() => (isGone = true))

  const isStillOpen = ({ conversation }: Outgoing) => !isGone && openId() === conversation.id

  async function mayLeave(outgoing: Outgoing) {
    const verdict = await checkTextUrlsSafety(outgoing.text)
    if (verdict === 'white') return true
    if (verdict === 'black') {
      Toast(lang('检测到内容中包含安全风险链接，为保障平台及用户信息安全，该内容禁止发送。'))
      return false
    }
    if (!isStillOpen(outgoing)) return false
    waiting.set(outgoing.conversation.id, { text: outgoing.text, isChecking: false })
    return isConfirmedOnPhone()
  }

  /** Resolves with whether the text is on its way. Nothing leaves in the name of who has signed out. */
  async function leave(outgoing: Outgoing, taken: Taken, isLong: boolean) {
    if (!(await mayLeave(outgoing)) || isGone) return false
    if (isLong) return sendLongTextAsFile(outgoing.text, uploadTarget(outgoing.conversation))
    leaveInOrder(outgoing, taken)
    return true
  }

  async function send({ outgoing, take }: Attempt) {
    const { conversation, text } = outgoing
    const { id } = conversation
    if (waiting.get(id)?.isChecking) {
      Toast({ message: lang('链接安全校验中，暂勿重发'), duration: 1500 })
    }
    if (waiting.has(id)) return
    const isLong = text.length > longestText
    if (!isLong && !hasLink(text)) return leaveInOrder(outgoing, take?.() ?? outgoing)
    if (isLong && !((await mayGoAsFile()) && isStillOpen(outgoing))) return

    waiting.set(id, { text, isChecking: true })
    const release = take && hold(outgoing)
    const taken = take?.() ?? outgoing
    const isSent = await leave(outgoing, taken, isLong)
    waiting.delete(id)
    if (isGone) return
    const { content, late, giveBack } = taken as Taken
    if (!isSent) await giveBack?.({ ...outgoing, content: (await late) ?? content })
    release?.()
  }

  return { send, waitingIn: (id: string) => waiting.get(id) }
}
