import { isRobot } from '#common/ids'
import { textOf } from '#common/json'
import { openConversation } from '#common/openConversation'
import { pageActions } from '#common/pageActions'
import type { IMMessage } from '#im/cache/messages/message'
import { IMGroup } from '#im/cache/groups/group'
import { noticeOf } from './rowRules'

/** In a private group only its owner sees more of the members than their names. */
const isIsolated = ({ received, from }: IMMessage) =>
  received && from instanceof IMGroup && from.isPrivate && !from.isMyselfOwner()

/** Shows a person's card. Assistants, agents and devices have none. */
export function showPerson(id: string, send: boolean, isPrivate = false) {
  if (!/^\d+$/.test(id)) return
  pageActions.showNameCard({ id, send, isPrivate, callback: openConversation }).catch(() => {})
}

/** What a click on somebody who has to do with a message shows. */
export function openNameCard(id: string, message: IMMessage) {
  const writer = message.fromRoster?.id ?? ''
  if (isRobot(writer) && !writer.includes('probot')) return openRobotDetail(writer, message)
  if (id === 'mobile' || (message.type === 'pubaccount' && !message.data.extend)) return
  showPerson(textOf(noticeOf(message).authorid) || id, true, isIsolated(message))
}

export const openRobotDetail = (robotUserId: string, { from }: IMMessage) =>
  void pageActions.openRobotDetail({ robotUserId, groupId: from?.id ?? '' }).catch(() => {})
