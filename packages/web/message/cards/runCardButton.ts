import { APP_MODULE_TYPE } from '#common/constants'
import { $eventbus } from '#common/eventbus'
import { type Fields, readFields, textOf } from '#common/json'
import { lang } from '#common/language'
import { logger } from '#common/logger'
import { pageActions } from '#common/pageActions'
import { reportUsage } from '#common/shell'
import { vuexBridge } from '#common/vuexBridge'
import { isError, serviceApi } from '#http'
import { isWebAddress } from '#http/address'
import { relayTarget } from '#http/cardRequests'
import { isServiceAddress } from '#http/domains'
import type { IMMessage } from '#im/cache/messages/message'
import { Toast, isAgreed, oneAtATime } from '#web/base'
import { placeOf } from '#web/shared/cards/addressValues'
import { openH5Detail } from '#web/shared/cards/cardAddress'
import { openAgent } from '#web/shared/cards/cardAgents'
import { openMessageAddress } from '#web/shared/cards/openMessageAddress'
import { isOfMember, nameOfSender } from '#web/shared/senders'
import type { CardKind } from './records'

const longestPlace = 100

export const ownUserId = () => vuexBridge.getLogonUser()?.vlt_user_id ?? ''

export const isButtonDisabled = ({ enable, disableUsers }: Fields): boolean =>
  String(enable) === 'false' || (Array.isArray(disableUsers) && disableUsers.includes(ownUserId()))

function openApp(action: Fields, message: IMMessage, otherwise?: unknown) {
  const spaceId = textOf(action.qzId) || placeOf(message).qzId || vuexBridge.getLogonUser()?.qz_id || ''
  const { appId, serviceCode } = action
  const options = {
    moduleType: APP_MODULE_TYPE.UNIVERSAL,
    spaceId,
    tenantId: vuexBridge.getTenantIdBySpaceId(spaceId) ?? '',
    url: textOf(action.webUrl) || textOf(otherwise),
    ...(appId ? { appId: textOf(appId) } : {}),
    ...(serviceCode ? { serviceCode: textOf(serviceCode) } : {}),
  }
  void pageActions.launchApp(options).catch(() => {})
}

/** Where the request goes, without what a card could write there for the user to read. */
function placeAsked(action: Fields): string {
  const { address = '' } = relayTarget(action) ?? {}
  const url = URL.parse(address, 'http://service')
  if (!url) return ''
  const isOwn = !isWebAddress(address) || isServiceAddress(address)
  const place = isOwn ? url.pathname : url.host + url.pathname
  // what is done there stands at the end
  return place.length > longestPlace ? `…${place.slice(-longestPlace)}` : place
}

/** What the request does, nobody but its address tells. */
const isWanted = (action: Fields, message: IMMessage) =>
  !isOfMember(message) ||
  isAgreed({
    message: lang('<%=name%>发来的这张卡片要以您的名义提交操作，确定继续吗？', {
      name: nameOfSender(message),
    }),
    message2: placeAsked(action),
  })

/** In ms. By then a double click has ended, though the service may have answered its first half. */
const doubleClick = 600

/** The buttons of a card decide the same thing: whichever comes first counts. */
const [requestApi] = oneAtATime<[Fields, IMMessage], void>(
  async (action, message) => {
    if (!(await isWanted(action, message))) return
    const clicked = new Promise(done => setTimeout(done, doubleClick))
    const reply = await serviceApi.pile.transRequest(action).catch(() => undefined)
    if (isError(reply)) logger.error({ message: 'requestApi 请求异常', extra: { reply } })
    await clicked
  },
  (_, { id }) => id,
)

const say = (text: unknown) => void (text && Toast(textOf(text)))
const write = (text: unknown) => void (text && $eventbus.$emit('addContent', textOf(text)))

/** Does what a button below a card is for. */
export function runCardButton(button: Fields, message: IMMessage): void {
  const { dtxt } = readFields(button.uba)
  if (dtxt) reportUsage({ dtxt: textOf(dtxt) })
  if (isButtonDisabled(button)) return
  const action = readFields(button.actionData)
  switch (button.actionType) {
    case 'textToChat':
      return write(action.text)
    case 'openApp':
      return void (button.actionData && openApp(action, message, button.webUrl))
    case 'showToast':
      return say(action.text)
    case 'requestApi':
      return void requestApi(action, message)
    case 'openAgent':
      return openAgent(action, message)
    default:
      if (button.pcOpen) return void openH5Detail(button, message)
      void openMessageAddress(textOf(action.webUrl) || textOf(button.webUrl), message)
  }
}

/** Does what a button among the views of a card is for. Those of robots know nothing of single sign-on. */
export function runViewButton(button: Fields, message: IMMessage, kind: CardKind): void {
  const action = readFields(button.actionData)
  switch (button.actionType) {
    case 'textToChat':
      return write(action.text)
    case 'openApp':
      return openApp(action, message)
    case 'showToast':
      return say(action.text)
  }
  if (button.pcOpen && kind === 'universal') return runCardButton(button, message)
  const { webUrl, url } = button.actionType === 'openUrl' ? action : button
  void openMessageAddress(textOf(webUrl) || textOf(url), message)
}
