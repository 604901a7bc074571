import { type Fields, fieldsOf, textOf } from '#common/json'
import { Toast } from '#web/base/components/toast/toast'
import { jxEnv } from '../environment'
import { pageText } from '../pageText'
import { type MobileClient, type Tell, mobileClient } from './client'

export interface Notice {
  action: string
  /** The client, or the page that the assistant was opened from. */
  to?: string
  data?: Fields
}

/** What cards tell their surroundings, where these are the mobile client. */
export function notifyMobileClient(
  { assistant, bridge }: MobileClient,
  { action, to = 'jx-app', data = {} }: Notice,
  tell: Tell = () => {},
) {
  const url = textOf(data.url)
  if (url && jxEnv.scene && bridge) {
    return bridge('openNewWebview', { url, hideNavBar: data.hideNavBar === true }, tell)
  }
  const notice = { action, data }
  if (to === 'jx-app') return assistant.notifyToKorvane(notice, tell)
  if (to === 'h5') return assistant.notifyToH5({ message: JSON.stringify(notice) }, tell)
  Toast({ message: pageText('暂不支持to:<%=to%>通知', { to }), position: 'middle' })
}

/** What only the client knows, or does: a group's robots, the messages to sum up. */
export const askMobileClient = (action: string, data: object = {}) =>
  new Promise<Fields>(done =>
    mobileClient()?.assistant.notifyToKorvane({ action, data }, answer => done(fieldsOf(answer))),
  )

/** The client knows people by other ids than the platform does. */
export function showPerson(client: MobileClient, person: Fields, tell: Tell = () => {}) {
  const show = (data: Fields) => notifyMobileClient(client, { action: 'robot_contacts_card', data }, tell)
  const { vltUserId } = person
  if (!vltUserId || !client.bridge) return show(person)
  client.bridge('convertMemberIDs', { type: '1', idArray: [vltUserId] }, (answer, error) => {
    if (error) tell(undefined, error)
    else show({ memberId: textOf([answer].flat()[0]) })
  })
}

export function openAppOf({ bridge, assistant }: MobileClient, serviceCode: string, params: Fields) {
  if (bridge) return bridge('openAppWithParams', { serviceCode, expandParams: JSON.stringify(params) })
  assistant.notifyToKorvane({ action: 'robot_open_origin_app', data: { app: { serviceCode } } })
}
