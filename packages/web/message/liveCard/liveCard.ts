/*
 * Turns the information of a live card into what is drawn, and carries out what the user does with
 * it. `readLiveCard` prepares texts, colour and buttons; a pressed button goes to `runLiveButton`,
 * which acts by its type. Decisions pass through `decide`, which shares two module-wide records of
 * pending and decided cards so that one card is not answered twice. `openLiveCard` opens the
 * details behind the card.
 */
import { appConfig } from '#common/appConfig'
import { type Fields, numberIn, own, readFields, recordsOf, textOf } from '#common/json'
import { lang } from '#common/language'
import { logger } from '#common/logger'
import { decodeEntities } from '#common/text'
import { vuexBridge } from '#common/vuexBridge'
import { tenantDataCenterUrl } from '#http'
import { isWebAddress } from '#http/address'
import { getSsoUrl } from '#http/ssoUrl'
import { KWIMCache } from '#im/cache'
import type { IMMessage } from '#im/cache/messages/message'
import { translated } from '#im/client'
import { Toast } from '#web/base'
import { openMessageAddress } from '#web/shared/cards/openMessageAddress'

type CardInfo = NonNullable<IMMessage['liveCardInfo']>

const approvals = '1082'
const mostButtons = 3

/**
 * Words for `stateDefault`, used when the card brings no `state` of its own.
 */
const states: Record<string, string> = {
  REJECT: '已退回',
  WITHDRAW: '已撤回',
  CREATE: '待审批',
  ASSIGNMENT: '待审批',
  REVOCATION: '已删除',
  COMPLETE: '已完成',
}

/** States that applications write out themselves, as they send them. */
const written: Record<string, string> = { 已完成: 'COMPLETE', 已终止: 'END' }

export interface LiveButton {
  id: string
  label: string
  isMain: boolean
  isDisabled: boolean
  /**
   * The button as it was received; `runLiveButton` takes its type, reply and address from here.
   */
  fields: Fields
}

/** The first of those that the user may see, the most important one in front. */
function buttonsOf(given: unknown): LiveButton[] {
  const me = vuexBridge.getLogonUser()?.vlt_user_id
  // A missing or empty list leaves the button open to everybody.
  const isForMe = ({ authUsers }: Fields) =>
    !Array.isArray(authUsers) || !authUsers.length || authUsers.includes(me)
  // Filtering comes first, so hidden buttons take up none of the three places. Sorting comes after
  // the cut: numbers 1 to 5 in that order give 3, 2, 1, not 5, 4, 3. A missing number counts as 0.
  return recordsOf(given)
    .filter(isForMe)
    .slice(0, mostButtons)
    .sort((one, other) => Number(other.sortNum ?? 0) - Number(one.sortNum ?? 0))
    .map(fields => ({
      id: textOf(fields.id),
      label: translated(fields.name, ''),
      isMain: textOf(readFields(fields.style).highlight) === '1',
      isDisabled: fields.type === 'disable',
      fields,
    }))
}

export function readLiveCard({
  source,
  state,
  stateDefault,
  title,
  content,
  buttons,
  webUrl,
  icon,
}: CardInfo) {
  const isApproval = textOf(source) === approvals
  // 已终止 gives `END`, and 审批中, which is not in the table, gives `CUSTOM`. With an empty `state` the
  // key is `stateDefault` itself.
  const keyOfState = state ? (own(written, state) ?? 'CUSTOM') : stateDefault
  return {
    isApproval,
    icon: textOf(icon),
    label: lang(isApproval ? '审批' : '通知'),
    state: state || lang(own(states, stateDefault) ?? ''),
    colourKey: isApproval ? keyOfState : 'notify',
    title: textOf(title),
    content: String(decodeEntities(textOf(content))),
    buttons: buttonsOf(buttons),
    opens: Boolean(webUrl),
  }
}

/** Done, or refused: other answers have no words for the user. */
const said = [0, 1] as (number | undefined)[]

/** Cards whose answer is on its way. Another button would decide the same thing once more. */
const deciding = new Set<string>()
/** Cards that are decided, and still to show it. */
const decided = new WeakSet<CardInfo>()

function decide(card: CardInfo, buttonId: string, message: IMMessage) {
  const id = textOf(card.id)
  // A pending card is known by its id, a decided one by its information object. New information
  // for the same card is a new object, and may be decided again.
  if (deciding.has(id) || decided.has(card)) return
  deciding.add(id)
  const messages = KWIMCache.getMessageManager()
  messages.processLiveCard({
    id,
    buttonId,
    success(answer) {
      // Released before the flag is looked at, so an answer that is passed over below does not
      // leave the card locked.
      deciding.delete(id)
      const { flag, msg } = readFields(answer)
      if (!said.includes(numberIn(flag))) return
      Toast({ message: textOf(msg), duration: 3000 })
      // Flag 1 shows its message too, but the card can still be pressed afterwards.
      if (numberIn(flag) === 0) decided.add(card)
      messages.updateMessageLiveInfo({ liveCardRequestIdRecord: { [id]: message.id } })
    },
    error(failure) {
      deciding.delete(id)
      Toast(lang(textOf(failure) || '网络环境差，请稍后再试。'))
    },
  })
}

/**
 * A button of another type, such as `disable`, falls through the switch and does nothing.
 */
export function runLiveButton({ id, fields }: LiveButton, card: CardInfo, message: IMMessage): void {
  const redirectUrl = textOf(fields.redirectUrl)
  switch (fields.type) {
    case 'unprocessable':
      return void Toast(translated(fields.reply, ''))
    case 'processable':
      return decide(card, id, message)
    case 'redirect': {
      if (!redirectUrl) {
        return logger.error({ message: '动态卡片数据缺失，无跳转地址', extra: { id, type: fields.type } })
      }
      // Each tenant's pages get a session of their own that persists; without a tenant none is
      // named.
      const partition = card.tenantId ? `persist:${card.tenantId}` : undefined
      return void openMessageAddress(redirectUrl, message, { partition })
    }
  }
}

/** The details of a card: signed on where the user belongs to its tenant. */
export async function openLiveCard(
  { webUrl = '', tenantId = '' }: CardInfo,
  message: IMMessage,
): Promise<void> {
  if (!webUrl) return
  const spaces = KWIMCache.getDigestManager().spaceList.array
  // Compared as text, so that a number and a string of the same digits match.
  const space = spaces.find(one => String(one.tenantId) === String(tenantId))
  const partition = `persist:${tenantId || space?.id || ''}`
  // An address that is not complete has its placeholder filled with the configured host.
  const path = isWebAddress(webUrl) ? webUrl : webUrl.replace('${domain.url}', appConfig.dovHost)
  // A user outside the card's tenant gets the plain address; only members go on to single sign-on
  // at the tenant's data centre.
  if (!space) return openMessageAddress(path, message, { partition })
  const url = await getSsoUrl({ url: tenantDataCenterUrl(path, tenantId), tenantId })
  return openMessageAddress(url, message, { partition })
}
