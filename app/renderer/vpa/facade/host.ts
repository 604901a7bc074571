import type { HostMessage } from '#common/assistantPage'
import { type Fields, fieldsOf, textOf } from '#common/json'
import { openAddress } from '#common/openAddress'
import { jxEnv } from '../environment'

/** The panel around the page hears what the page says to itself. */
export const tellHost = (verb: string, data?: unknown) => {
  const message: HostMessage = { type: `${jxEnv.scene ?? ''}/${verb}`, ...(data !== undefined && { data }) }
  window.postMessage(message, '*')
}

/** Requests that nobody answers here: the page hears itself, too. */
export const isForPanel = (type: string) => /\/(openUrl|openChat|openApp|showMember)$/.test(type)

interface Notice {
  action: string
  to?: string
  data?: Fields
}

/** Of everything that cards tell their surroundings, the client's panels act on addresses and applications. */
export function notify({ action, data = {} }: Notice, callback?: (answer?: unknown) => void) {
  const url = textOf(data.url)
  const serviceCode = textOf(data.serviceCode) || textOf(fieldsOf(data.app).serviceCode)
  if (jxEnv.scene && url) tellHost('openUrl', { openUrlData: { url } })
  else if (action === 'robot_open_origin_app' && serviceCode) {
    openAppByServiceCode(serviceCode)
    callback?.()
  }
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
  // by itself the assistant has no panel that would open it
  const allowed = openAddress(address)
  if (!jxEnv.scene && url && allowed) window.open(allowed)
  notify({ action: 'robot_open_web_app', data: { url: address, hideNavBar, withkey } })
}

/** For links inside an answer: followed in place they would end the conversation. */
export function _linkTo(event: Event) {
  const link = event.target instanceof Element ? event.target.closest('a') : null
  if (!link?.href) return
  event.preventDefault()
  openPage({ url: link.href })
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
export const openContactsCard = ({ memberId, vltUserId }: Fields) =>
  tellHost('showMember', { id: textOf(memberId), vltUserId: textOf(vltUserId) })
export const openChat = (memberId: string) => tellHost('openChat', { id: memberId })
export const openAppByServiceCode = (serviceCode: string, _params: Fields = {}) =>
  tellHost('openApp', { serviceCode })
