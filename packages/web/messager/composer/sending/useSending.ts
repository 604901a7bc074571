import { onBeforeUnmount, shallowReactive } from 'vue'
import { lang } from '#common/language'
import { logger } from '#common/logger'
import { pageActions } from '#common/pageActions'
import { Toast, confirm } from '#web/base'
import { checkTextUrlsSafety, hasLink } from '#web/shared/linkSafety'
import { sendLongTextAsFile } from '../files/uploadChatFiles'
import { type Outgoing, uploadTarget } from './deliver'
import { type Taken, leaveInOrder } from './leaveInOrder'

const longestText = 5000

interface Attempt {
  outgoing: Outgoing
  /** Empties the editor. Not for what was never in it. */
  take?: () => Taken
  isConfirmed?: boolean
}

/**
 * Sends what was written. A text with links is checked first, and its conversation takes no other input meanwhile:
 * what leaves is what the user sent, and where. In another conversation nothing is sent; the text waits as its draft.
 */
export function useSending(openId: () => string) {
  /** Conversations whose text waits for the service, for the phone or for the disk. */
  const waiting = shallowReactive(new Map<string, 'checked' | 'confirmed' | 'written'>())
  let isGone = false
  onBeforeUnmount(() => (isGone = true))

  const isStillOpen = ({ conversation }: Outgoing) => !isGone && openId() === conversation.id

  async function sendAsFile({ outgoing, take }: Attempt) {
    if (!isStillOpen(outgoing)) return
    const { id } = outgoing.conversation
    waiting.set(id, 'written')
    const isSent = await sendLongTextAsFile(outgoing.text, uploadTarget(outgoing.conversation))
    waiting.delete(id)
    if (isSent && isStillOpen(outgoing)) take?.()
  }

  function leave(attempt: Attempt) {
    const { outgoing, take } = attempt
    if (outgoing.text.length > longestText) {
      const message = lang('文本过长，是否转为文档发送到当前会话？')
      return confirm({ title: lang('提示'), message, success: () => void sendAsFile(attempt) })
    }
    leaveInOrder(outgoing, take?.() ?? outgoing)
  }

  async function askOnPhone(attempt: Attempt) {
    const { id } = attempt.outgoing.conversation
    waiting.set(id, 'confirmed')
    const release = () => waiting.get(id) === 'confirmed' && waiting.delete(id)
    try {
      await pageActions.openSafeGuardDialog({
        businessScene: 'UNKNOWN_RISK_SESSION',
        callback() {
          release()
          return send({ ...attempt, isConfirmed: true })
        },
        closed: release,
      })
    } catch (error) {
      release()
      logger.error({ message: '打开手机确认窗口失败', extra: { error } })
    }
  }

  async function check(attempt: Attempt) {
    const { outgoing, isConfirmed } = attempt
    const { id } = outgoing.conversation
    waiting.set(id, 'checked')
    const verdict = await checkTextUrlsSafety(outgoing.text).finally(() => waiting.delete(id))
    if (!isStillOpen(outgoing)) return
    if (verdict === 'black') {
      Toast(lang('检测到内容中包含安全风险链接，为保障平台及用户信息安全，该内容禁止发送。'))
    } else if (verdict === 'unknown' && !isConfirmed) await askOnPhone(attempt)
    else leave(attempt)
  }

  async function send(attempt: Attempt) {
    const { outgoing } = attempt
    if (!isStillOpen(outgoing)) return
    const wait = waiting.get(outgoing.conversation.id)
    if (wait === 'checked') Toast({ message: lang('链接安全校验中，暂勿重发'), duration: 1500 })
    if (wait) return
    if (hasLink(outgoing.text)) await check(attempt)
    else leave(attempt)
  }

  return { send, isWaiting: (id: string) => waiting.has(id) }
}
