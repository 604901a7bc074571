import type { HostMessage } from '#common/assistantPage'
import { type Fields, fieldsOf, textOf } from '#common/json'
import { openAddress } from '#common/openAddress'
import { clickedLink } from '#web/base/openClickedLink'
import { initParam } from '../container/initParam'
import { jxEnv } from '../environment'
import { mobileClient } from '../mobile/client'
import { type Notice, notifyMobileClient, openAppOf, showPerson } from '../mobile/host'
import { atService } from '../serviceAddress'

/** The panel around the page hears what the page says to itself. */
export const tellHost = (verb: string, data?: unknown) => {
  const message: HostMessage = { type: `${jxEnv.scene ?? ''}/${verb}`, ...(data !== undefined && { data }) }
  window.postMessage(message, '*')
}

/** Requests that nobody answers here: the page hears itself, too. */
export const isForPanel = (type: string) => /\/(openUrl|openBill|openChat|openApp|showMember)$/.test(type)

/** Of everything that cards tell their surroundings, the desktop's panels act on addresses and applications. */
export function notify(notice: Notice, callback?: (answer?: unknown) => void) {
  const client = mobileClient()
  if (client) return notifyMobileClient(client, notice, callback)
  const { action, data = {} } = notice
  const url = textOf(data.url)
  const serviceCode = textOf(data.serviceCode) || textOf(fieldsOf(data.app).serviceCode)
  if (jxEnv.scene && url) tellHost('openUrl', { openUrlData: { url } })
  else if (action === 'robot_open_origin_app' && serviceCode) {
    if (callback) hearOfOpening(callback)
    openAppByServiceCode(serviceCode)
  }
}

/** In ms. */
const patience = 60_000

/** Only the panel knows whether there is such an application. */
function hearOfOpening(callback: (isOpened: unknown) => void) {
  const end = new AbortController()
  const signal = AbortSignal.any([end.signal, AbortSignal.timeout(patience)])
  function hear({ data: message }: MessageEvent) {
    const { type, data } = fieldsOf(message)
    const { isOpened } = fieldsOf(data)
    if (!textOf(type).endsWith('/openApp') || isOpened === undefined) return
    end.abort()
    callback(isOpened)
  }
  addEventListener('message', hear, { signal })
}

export function openPage({
  url,
  hideNavBar = false,
  withkey = 0,
}: {
  url: string
  hideNavBar?: boolean
  withkey?: number
}) {
  const address = withkey && !url.includes('?') ? `${url}?withQ=0` : url
  // a card comes from outside, too
  const allowed = openAddress(address)
  if (!allowed) return
  // by itself the assistant has no panel that would open it
  if (!jxEnv.scene && !mobileClient() && url) window.open(allowed)
  notify({ action: 'robot_open_web_app', data: { url: address, hideNavBar, withkey } })
}

/** A bill's page, with what it finds in its storage. */
export function openBill(url: string, values: Readonly<Record<string, string>>) {
  if (mobileClient()) openPage({ url })
  else tellHost('openBill', { url, values })
}

/** For links inside an answer: followed in place they would end the conversation. Downloaded cards have plain ones. */
export function _linkTo(event: Event) {
  const link = event.target instanceof Element && event.target.closest('a[href]')
  const address = clickedLink(event) ?? (link ? link.getAttribute('href') : '')
  if (!address) return
  event.preventDefault()
  // a place within the answer
  if (address.startsWith('#')) return
  openPage({ url: /^\/(?!\/)/.test(address) ? atService(address, initParam.juvHost) : address })
}

/** What a click on a part of a card is to do, as the service says it. */
export function getJxAction(action: unknown): Notice {
  const { actionCode, params } = fieldsOf(fieldsOf(fieldsOf(action).param).appParams)
  const code = textOf(actionCode)
  const data = fieldsOf(params)
  return { action: code, data: code === 'robot_open_origin_app' ? { ...data, hideNavBar: false } : data }
}

export function useCardAction(card: Fields, callback?: (answer?: unknown) => void) {
  if (card.cardAction) notify(getJxAction(card.cardAction), callback)
}

export const handleCardClickAction = (card: Fields, callback?: (answer?: unknown) => void) => () =>
  notify(getJxAction(card.cardClickAction), callback)

/** The client shows who somebody is. */
export function openContactsCard(person: Fields, callback?: (answer?: unknown, error?: unknown) => void) {
  const client = mobileClient()
  if (client) return showPerson(client, person, callback)
  tellHost('showMember', { id: textOf(person.memberId), vltUserId: textOf(person.vltUserId) })
}
export function openChat(memberId: string) {
  const client = mobileClient()
  if (client) return client.api.openChatByUserId({ userId: memberId })
  tellHost('openChat', { id: memberId })
}
export function openAppByServiceCode(serviceCode: string, params: Fields = {}) {
  const client = mobileClient()
  if (client) return openAppOf(client, serviceCode, params)
  tellHost('openApp', { serviceCode })
}
