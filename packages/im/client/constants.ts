export const CONNECT_STATUS = {
  INIT: 'init',
  OFFLINE: 'offline',
  BEFORECONNECT: 'beforeConnect',
  CONNECTING: 'connecting',
  PROCESSING: 'processing',
  CONFLICT: 'conflict',
  CONNECTED: 'connected',
  ERROR: 'error',
  AUTHERROR: 'AuthError',
  SERVERERROR: 'serverError',
  ONCLIENTKICKOUT: 'onClientKickout',
  ONUPDATEPASSWORD: 'onUpdatePassword',
} as const

/** Whether a contact is starred. */
export const FAVORITE_TYPE = { FAVORITE: 'favorite', REMOVE: 'remove', NONE: 'none' } as const

/** What a presence shows. */
export const STATUS = {
  CHAT: 'chat',
  AWAY: 'away',
  XA: 'xa',
  DND: 'dnd',
  UNAVAILABLE: 'unavailable',
} as const

/** Kinds of request. */
export const TYPE = {
  SET: 'set',
  RESULT: 'result',
  GET: 'get',
  SUBMIT: 'submit',
  UNAVAILABLE: 'unavailable',
} as const

export const PRESENCE_TYPE = {
  SUBSCRIBE: 'subscribe',
  UNSUBSCRIBE: 'unsubscribe',
  SUBSCRIBED: 'subscribed',
  UNSUBSCRIBED: 'unsubscribed',
  PROBE: 'probe',
  UNAVAILABLE: 'unavailable',
  COLLECT: 'collect',
} as const

/** Putting a group into the user's collection, or taking it out. */
export const COLLECT_TYPE = { ADD: 'add', REMOVE: 'remove' } as const

export const CHAT_TYPE = { CHAT: 'chat', GROUP_CHAT: 'groupchat', PUB_ACCOUNT: 'pubaccount' } as const

/** These numbers stand on the wire and in stored messages. */
export const MESSAGE_CONTENT_TYPE = {
  TEXT: 2,
  FILE: 4,
  IMAGE: 8,
  REDPACKET: 9,
  SMALLVIDEO: 10,
  REVOCATION: 13,
  MERGEFORWARD: 15,
  SINGLEGRAPHIC: 16,
  SHAREFILE: 17,
  UNIVERSAL: 18,
  UNREAL: 19,
  MOREGRAPHIC: 32,
  AUDO: 64,
  LOCATION: 128,
  SHARE: 256,
  WHITEBOARD: 1024,
} as const

export type ConnectStatus = (typeof CONNECT_STATUS)[keyof typeof CONNECT_STATUS]
export type ChatType = (typeof CHAT_TYPE)[keyof typeof CHAT_TYPE]
