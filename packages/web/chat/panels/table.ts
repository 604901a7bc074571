/*
 * Describes the panels that can open beside a chat, one row for each. A row loads its component on
 * demand and turns the chat, together with the arguments of the request, into the props of that
 * component. Two rows may share a name, as for settings and robots, and then `concerns` tells
 * which of them a request is meant for. The other entries set the width, what happens to a panel
 * that is already open, and whether it outlives the chat.
 */
import { SCENE_ROBOT_AI } from '#common/assistantPage'
import { isClaw } from '#common/ids'
import { fieldsOf } from '#common/json'
import { KWIMCache } from '#im/cache'
import { IMGroup } from '#im/cache/groups/group'
import { chatRecordOf } from '#web/message/record/chatRecord'
import { aiRobotIdOf, nothingUnread } from './assistant/summaries'
import { type PanelChat, panel } from './panel'

const isGroup = ({ type }: PanelChat) => type === 'groupchat'
/**
 * A claw id counts as a person whatever the type of the chat.
 */
const isPerson = ({ id, type }: PanelChat) => type === 'chat' || isClaw(id)
/**
 * The panels that use this get only a message id, so the message itself has to be in the cache.
 */
const isKnown = (_chat: PanelChat, messageId: string) => Boolean(KWIMCache.getMessageManager().get(messageId))
const isOfRobot = ({ sceneOfVpa }: { sceneOfVpa?: unknown }) => sceneOfVpa === SCENE_ROBOT_AI
/**
 * As `staysOpen` this closes an open panel when it is asked for a second time.
 */
const toggle = (wasOpen: boolean) => !wasOpen
/**
 * Picks four fields, so that the component does not receive the rest of the chat as props.
 */
const about = ({ id, type, entity, entityType }: PanelChat) => ({ id, type, entity, entityType })

/** Everything that opens beside a chat. Whoever builds a panel gives its row a `load`. */
export const panels = [
  panel('showSettings', {
    load: () => import('./PersonSettings.vue'),
    concerns: isPerson,
    usage: 'korvane_im_settingId',
    props: ({ id, type, canSendMsg }) => ({ id, type, canSendMsg }),
  }),
  panel('showSettings', {
    load: () => import('./group/GroupSettingsPanel.vue'),
    concerns: isGroup,
    usage: 'korvane_im_settingId',
    props: ({ id, type }) => ({ id, type }),
  }),
  panel('showChatRecord', {
    load: () => import('./search/ChatSearch.vue'),
    makesRoomFor: ['showSettings', 'openGroupAnnouncement'],
    width: () => 'var(--search-width)',
    usage: 'korvane_im_tool_chatSearchId',
    // The search offers no images in a chat with a claw id.
    props: ({ id, type, entity }) => ({ id, type, entity, isShowImage: !isClaw(id) }),
  }),
  panel('showFileRecord', {
    load: () => import('./files/FileRecord.vue'),
    usage: 'korvane_im_fileRecordId',
    props: about,
  }),
  panel('openGroupAnnouncement', {
    load: () => import('./announcements/GroupAnnouncement.vue'),
    // Checks the entity and not the type, because the component is given the entity itself.
    concerns: ({ entity }) => entity instanceof IMGroup,
    staysOpen: toggle,
    usage: 'korvane_im_tool_groupAnnouncementId',
    props: ({ entity }) => ({ entity }),
  }),
  panel('showRecordHandler', {
    load: () => import('./records/Readers.vue'),
    props: (_chat, message, type) => ({ message, type }),
  }),
  panel('showHistoryRecord', {
    load: () => import('#web/message/record/ChatRecordPanel.vue'),
    concerns: isKnown,
    width: () => 468,
    props: ({ entityType }, id) => ({ record: chatRecordOf(id, entityType) }),
  }),
  panel('showAtReplyRecord', {
    load: () => import('./records/Repliers.vue'),
    beginsAnew: true,
    concerns: isKnown,
    props: (_chat, messageId) => ({ messageId }),
  }),
  panel('showDetailRecord', {
    load: () => import('./records/RepeatedMessages.vue'),
    // `toSorted` leaves the caller's array as it is. The times are turned into numbers first and
    // sorted in descending order, so 1000 comes before 900.
    props: (_chat, messages) => ({
      messages: messages.toSorted((one, other) => Number(other.dateline) - Number(one.dateline)),
    }),
  }),
  panel('openRightWebview', {
    load: () => import('./web/RightWebview.vue'),
    beginsAnew: true,
    // A width of 0 falls back to 440, just like a missing one.
    width: ({ width }) => width || 440,
    props: ({ entity }, option) => ({ entity, option }),
  }),
  panel('openRobot', {
    load: () => import('./assistant/AiDigest.vue'),
    // The exact opposite of the condition in the next row, so each request for a robot fits one of
    // the two.
    concerns: (_chat, request) => !isOfRobot(request),
    width: () => 400,
    props: ({ id, unread = nothingUnread }, { sceneOfVpa }) => ({ id, sceneOfVpa, unread }),
  }),
  panel('openRobot', {
    load: () => import('./assistant/RobotPanel.vue'),
    concerns: (_chat, request) => isOfRobot(request),
    // Compares the request before with the new one. Another robot begins anew, and so does a new
    // reply text. The same text again, or none, leaves the panel as it is: after "a", only
    // something like "b" restarts it.
    beginsAnew: ([before], [{ robot, replyText }]) =>
      aiRobotIdOf(before.robot) !== aiRobotIdOf(robot) ||
      Boolean(replyText && replyText !== before.replyText),
    width: () => 400,
    props: ({ id, entity, aiRobotList = [] }, { robot, replyText = '' }) => ({
      id,
      entity,
      currentAiRbt: robot,
      replyText,
      aiRobotList,
    }),
  }),
  panel('openLightApp', {
    load: () => import('#web/shared/light-app/LightApp.vue'),
    // Requests with another `openType` are not meant for this panel.
    concerns: (_chat, { openType }) => openType === 'slide',
    outlivesChat: true,
    width: () => 500,
    props: (_chat, { id = '', sourceId, param, tenantId }) => ({ id, sourceId, param, tenantId }),
  }),
  panel('openRobotMessageDeatil', {
    load: () => import('./cards/CardPage.vue'),
    props: (_chat, htmlContent) => ({ htmlContent }),
  }),
  panel('openGroupRobotDetails', {
    load: () => import('./cards/CardDetails.vue'),
    // Here `entity` is the message, not the entity of the chat as in the rows above.
    props: (_chat, message) => ({ entity: message }),
  }),
  panel('openDingDialog', {
    load: () => import('./urgent/UrgentDialog.vue'),
    beginsAnew: true,
    // The request itself says whether the dialog is shown, so asking twice with true keeps it open
    // where `toggle` would close it.
    staysOpen: (_wasOpen, isShown) => isShown,
    outlivesChat: true,
    props: (_chat, _isShown, dingParams) => ({ dingParams }),
  }),
  panel('onOpenLocalHtml', {
    load: () => import('./cards/AnswerFeedback.vue'),
    staysOpen: toggle,
    props: (_chat, htmlParams) => ({ htmlParams: fieldsOf(htmlParams) }),
  }),
]
