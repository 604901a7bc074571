/** What becomes of a message that the user sends. */
export const SEND_STATE = {
  NONE: 'none',
  UPLOADSTART: 'uploadStart',
  UPLOADERROR: 'uploadError',
  UPLOADDONE: 'uploadDone',
  SENDSTART: 'sendStart',
  SENDERROR: 'sendError',
  UNREAD: 'unreaded',
  READ: 'readed',
  SUCCESS: 'success',
} as const

export const DIGEST_STATE = { EXISTS: 'exists', REMOVE: 'remove' } as const

/** Whether a person answers the customers in a group. */
export const MANUAL_CUS_STATE = { START: 'start', WAIT: 'wait', END: 'end' } as const

export const ROSTER_SUBSCRIPTION_TYPE = { BOTH: 'both', NONE: 'none' } as const

export const FAVORITE_TYPE = { FAVORITE: 'favorite', REMOVE: 'remove', NONE: 'none' } as const

/** What a contact is to the user. */
export const ROSTER_TYPE = {
  MYSELF: 'myself',
  FRIEND: 'friend',
  ASK: 'ask',
  RECV: 'recv',
  NONE: 'none',
} as const

export const NOTIFY = { STATUS: { READ: 'read', UNREAD: 'unread', EXPIRED: 'expired' } } as const

/** The two accounts that bring notifications. */
export const NOTIDY_DIGEST = { APP: 'notify_app', ALARM: 'notify_alarm' } as const

/** Pushes about messages to handle later. */
export const LATER_MESSAGE = {
  ADD: 'EC_LINK:POST_MESSAGE:ADD',
  PROCESSED: 'EC_LINK:POST_MESSAGE:PROCESSED',
  DELETE: 'EC_LINK:POST_MESSAGE:DELETE',
  RELOAD: 'EC_LINK:POST_MESSAGE:RELOAD',
  INIT: 'EC_LINK:POST_MESSAGE:INIT',
} as const

/** All other pushes that the client knows. */
export const TRAMSPARENT_TYPE = {
  TODO_ADD: 'TODO_ADD',
  TODO_DONE: 'TODO_DONE',
  TODO_READ: 'TODO_READ',
  TODO_TYPE_ADD: 'TODO_TYPE_ADD',
  TODO_LATEST_READ: 'TODO_LATEST_READ',
  TODO_DELETE: 'TODO_DELETE',
  TODO_IGNORE_ALL: 'TODO_IGNORE_ALL',
  TODO_IGNORE_CANCEL: 'TODO_IGNORE_CANCEL',
  SECRETARY_ROBOT: 'SECRETARY_ROBOT',
  COMMONDIGITALLISTCHANGE: 'CommonDigitalListChange',
  TWO_FACTOR_AUTH: 'two-factor-auth',
  ADDPROFILE: 'addProfile',
  ATTACHMENTCONVERTED: 'attachmentConverted',
  REVOKE: 'revoke',
  SETMUTE: 'setMute',
  CANCELMUTE: 'cancelMute',
  SETGROUPASSISTANT: 'setIntoGroupAssistant',
  CANCELGROUPASSISTANT: 'cancelFromGroupAssistant',
  SETSTICK: 'setStick',
  CANCELSTICK: 'cancelStick',
  REMOVECONTACTS: 'removeContacts',
  ASSIGNADMIN: 'assignAdmin',
  CANCELADMIN: 'cancelAdmin',
  SETSAFEMODEL: 'setSafeModel',
  INTELLIGENTANALYSIS: 'intelligentAnalysis',
  REVOKED_BY_MUCOWNER: 'revokedbymucowner',
  STATREAD: 'statRead',
  KORVANENOTICE: 'KorvaneNotice',
  SETMEMBERNICK: 'setMemberNick',
  ADD_NONE_USER: 'addNoneUser',
  REMOVE_NONE_USER: 'removeNoneUser',
  WORK_NOTIFY: 'NOTIFY',
  CHAT_ACCESS: 'chatAccess',
  MODIFY_ANNOUNCEMENT: 'modifyAnnouncement',
  AT_REPLY: 'atReply',
  INTELLIGENTCUSTOMER: 'intelligentCustomer',
  MESSAGE_CATEGORY: 'EC_LINK:MESSAGE_CATEGORY:UPDATE',
  COPILOT_SETTING: 'COPILOT:SETTING',
  COPILOT_MORNING_WARNING: 'COPILOT:MORNING_WARNING',
  COPILOT_MORNING: 'COPILOT:MORNING',
  COPILOT_SUMMARY: 'COPILOT:SUMMARY',
  COPILOT_WRITE: 'COPILOT:WRITE',
  COPILOT_DAILY_CARD: 'COPILOT:DAILY_CARD',
  COPILOT_COMMAND: 'COPILOT:COMMAND',
  COPILOT_CHAT: 'COPILOT:CHAT',
  COPILOT_SUMMER: 'COPILOT:SUMMER',
  LIVECARDMESSAGESCHANGE: 'liveCardMessagesChange',
  SETMUCPRIVATE: 'setMucPrivate',
  REMOVEMESSAGE: 'removeMessage',
  STICK_CARD_UPDATE: 'EC_LINK:GROUP_CARD:UPDATE',
  DINGMSG: 'dingMsg',
  BEDINGMSG: 'bedingMsg',
  BEDINGREAD: 'beDingRead',
  DINGREAD: 'dingRead',
  OMBRA_SCHEDULE: 'OMBRA_CRAFTEL_MOBILE:OPINION:SCHEDULE',
  LIBRARY_SUMMARY: 'library_summary',
  DESKTOP_MESSAGE_REMOVE: 'desktopMessageRemove',
  DESKTOP_MESSAGE_REFUSE: 'desktopMessageRefuse',
  DESKTOP_MESSAGE_BUSY: 'desktopMessageBusy',
  DESKTOP_MESSAGE: 'desktopMessage',
  DESKTOP_MESSAGE_NO_RESPONSE: 'desktopMessageNoResponse',
} as const

type ValueOf<Table> = Table[keyof Table]

export type SendState = ValueOf<typeof SEND_STATE>
export type DigestState = ValueOf<typeof DIGEST_STATE>
export type RosterType = ValueOf<typeof ROSTER_TYPE>
export type NotifyStatus = ValueOf<typeof NOTIFY.STATUS>
export type NotifyAccount = ValueOf<typeof NOTIDY_DIGEST>
