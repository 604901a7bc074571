import { textOf } from '#common/json'
import { KWIMCache } from '../../cache'
import { type PushHandler, type PushHandlers, hasAttributes } from './handler'

const page = () => KWIMCache.callbacks

const toMeeting: PushHandler = push => page().onMeetingResponseAction?.(push)
const toCopilot: PushHandler = push => page().onCopilotMessage?.(push)

/** What the phone says to a request for confirmation. */
const answers = ['CONFIRMED', 'REJECTED', 'RECEIVED', 'KICKOUT']

/** These change nothing here: the page has something to do. */
export const passedOn: PushHandlers = {
  'two-factor-auth'({ attributes }) {
    if (answers.includes(textOf(attributes.action))) page().onTwoFactorAuthResult?.(attributes)
  },
  CommonDigitalListChange: ({ attributes }) => page().onCommandDigitalListChange?.(attributes),
  SECRETARY_ROBOT: ({ attributes }) => page().onSecretaryTransparentMsg?.(attributes),
  'OMBRA_CRAFTEL_MOBILE:OPINION:SCHEDULE': ({ attributes }) => page().onSecretaryTransportInfo?.(attributes),
  'EC_LINK:GROUP_CARD:UPDATE'({ attributes }) {
    const groupId = textOf(attributes.groupId)
    if (groupId) page().onGroupStickCardUpdate?.(groupId)
  },
  liveCardMessagesChange({ attributes }) {
    const id = textOf(attributes.id)
    if (id) page().onLiveCardMessageChange?.(id)
  },
  /** What this kind of client has changed is known already. */
  'EC_LINK:MESSAGE_CATEGORY:UPDATE'({ attributes }) {
    if (attributes.source !== 'pc') page().onMsgCustomUpdate?.()
  },
  NOTIFY(push) {
    if (hasAttributes(push)) page().onWorkNotify?.(push.attributes)
  },

  desktopMessage: toMeeting,
  desktopMessageRemove: toMeeting,
  desktopMessageRefuse: toMeeting,
  desktopMessageBusy: toMeeting,
  desktopMessageNoResponse: toMeeting,

  'COPILOT:SETTING': toCopilot,
  'COPILOT:MORNING_WARNING': toCopilot,
  'COPILOT:MORNING': toCopilot,
  'COPILOT:SUMMARY': toCopilot,
  'COPILOT:WRITE': toCopilot,
  'COPILOT:DAILY_CARD': toCopilot,
  'COPILOT:COMMAND': toCopilot,
  'COPILOT:CHAT': toCopilot,
  'COPILOT:SUMMER': toCopilot,
}
