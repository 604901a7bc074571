/*
 * Turns a click on a card into one action, chosen by the fields of its custom data: a switch to
 * the schedule, an address, HTML content, an application or combined messages. The order of the
 * checks decides where a card names several, and a card that names none does nothing. The openings
 * are started without being awaited.
 */
import { APP_MODULE_TYPE, ServiceCode } from '#common/constants'
import { $eventbus } from '#common/eventbus'
import { type Fields, readFields, textOf } from '#common/json'
import { pageActions } from '#common/pageActions'
import { IMGroup } from '#im/cache/groups/group'
import type { IMMessage } from '#im/cache/messages/message'
import { customDataOf } from '#im/client'
import { openH5Detail } from './cardAddress'
import { openCombinedMessages } from './cardAgents'

function openByApp({ serviceCode, appId, qzId, tenantId }: Fields, { from }: IMMessage) {
  if (!serviceCode) return
  // A launch from a group tells the application which group it came from; other conversations add
  // nothing.
  const group = from instanceof IMGroup ? { gid: from.gid, imGroupId: from.id, teamName: from.name } : {}
  const options = {
    moduleType: APP_MODULE_TYPE.UNIVERSAL,
    serviceCode: textOf(serviceCode),
    appId: textOf(appId),
    spaceId: textOf(qzId),
    tenantId: textOf(tenantId),
    appParams: { isObtainedAppDetail: false },
    ...group,
  }
  // Nobody awaits the click, so a failed launch is swallowed here instead of surfacing as an
  // unhandled rejection.
  void pageActions.launchApp(options).catch(() => {})
}

/** What a click on a card opens: the first that it names. */
export function openCard(message: IMMessage): void {
  const card = customDataOf(message.data.extend)
  const app = readFields(card.appData)
  const assistant = readFields(card.assistantAction)
  // Has to be settled before the address: a schedule card that also carries a `url` would
  // otherwise open as a page.
  const isSchedule =
    String(readFields(card.pcOpen).openType) === '3' && app.serviceCode === ServiceCode.SCHEDULE
  if (isSchedule) return void $eventbus.$emit('switchTargetSchedule', { extParams: app.customParams })
  if (card.webUrl || card.url) return void openH5Detail(card, message)
  if (card.htmlContent) return void $eventbus.$emit('openRobotMessageDeatil', textOf(card.htmlContent))
  if (card.appData) return openByApp(app, message)
  if (readFields(assistant.actionData).actionType === 'combineMessage')
    openCombinedMessages(assistant, message)
}

/** Whether a click does anything. */
export function opensSomething(message: IMMessage): boolean {
  const { webUrl, url, htmlContent, appData, assistantAction } = customDataOf(message.data.extend)
  return Boolean(webUrl || url || htmlContent || appData || assistantAction)
}
