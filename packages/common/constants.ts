/** Codes of the services that the navigation and the application centre show. */
export const ServiceCode = {
  IM: '-2',
  AI_AGENT: '-9',
  APPLICATION: '-1',
  CONTACTS: 'XTTONGXUNLU0000000',
  LIBRARY: 'xt_xwk_pc',
  WEB_SIDE: '-3',
  SCHEDULE: 'XTRICHENG000000000',
  TASK: 'XTRENWU00000000000',
  WORK_CIRCLE: 'XTGONGZUOQUAN001',
  COLLECTION: '-4',
  SETTING: '-5',
  TRANSFER_LIST: '-6',
  SYNC_FILE: '-10',
  MORE: 'more',
  VIDEO_MEETING: 'XTSHIPINHY00000000',
  CAST: 'XTTOUPING001',
} as const

/**
 * Compares strictly with the string '-9', so the number -9 does not count, nor does undefined.
 */
export const isAiNavServiceCode = (code: unknown) => code === ServiceCode.AI_AGENT

/**
 * `as const` gives the values literal types and makes them readonly for the compiler; nothing
 * freezes the object at run time.
 */
export const NavSection = { MAIN: 'main', RECENT: 'recent', SETTING: 'setting' } as const

export const RoutePath = { COMMON_NAV: '/main/commonNav', AI_AGENT: '/main/aiAgent' } as const

export const EventName = {
  updateRecentUse: 'updateRecentUse',
  addCustomGroup: 'addCustomGroup',
  isScheduleDialog: 'isScheduleDialog',
} as const

/**
 * The first two are numbers, but the tiles are strings: compared strictly, the number 1061 does
 * not equal videoMeetingTile.
 */
export const appLimits = {
  recentUse: 10,
  navigationApps: 12,
  videoMeetingTile: '1061',
  castTile: '1305',
} as const

/**
 * Codes are strings, and URGENT and AI differ only in their sign. A code added here appears in
 * digestFilters only once it is listed there too.
 */
export const DigestFilter = {
  ALL: '0',
  AT_ME: '1',
  CHAT: '2',
  UNREAD: '3',
  LATER: '4',
  FOLLOW: '5',
  SUBSCRIPTION: '6',
  URGENT: '10',
  AI: '-10',
} as const

/** The filters of the conversation list in their order, with their source texts. */
export const digestFilters = [
  { code: DigestFilter.ALL, label: '全部' },
  { code: DigestFilter.AT_ME, label: '@我' },
  { code: DigestFilter.CHAT, label: '单聊' },
  { code: DigestFilter.UNREAD, label: '未读' },
  { code: DigestFilter.LATER, label: '稍后处理' },
  { code: DigestFilter.FOLLOW, label: '特别关注' },
  { code: DigestFilter.SUBSCRIPTION, label: '订阅号' },
  { code: DigestFilter.URGENT, label: '加急' },
  { code: DigestFilter.AI, label: '智能体' },
] as const

/** Links of the client's own scheme that start something. */
export const AppScheme = {
  launchSuperGroupChat: 'drumlet://launchSuperGroupChat',
  launchGroupChat: 'drumlet://launchGroupChat',
  addFriend: 'drumlet://addFriend',
  korvaneCast: 'drumlet://korvaneCast',
  launchMeeting: 'drumlet://launchMeeting',
  joinMeeting: 'drumlet://joinMeeting',
  buildSchedule: 'drumlet://buildSchedule',
  reserveMeeting: 'drumlet://reserveMeeting',
  startFlashNote: 'drumlet://startFlashNote',
} as const

/**
 * ZHUMU is 0 and therefore falsy, while NONE is -1 and truthy: compare with NONE instead of
 * testing the bare value.
 */
export const MeetingType = { NONE: -1, ZHUMU: 0, TENCENT: 1 } as const
export const MeetingError = { USER_IN_MEETING: -1007 } as const
/**
 * Here too 0 is a real case, START_MEETING, and -1 stands for no operation.
 */
export const MeetingInviteType = {
  NO_OPERATION: -1,
  START_MEETING: 0,
  JOIN_MEETING: 1,
  START_CAST_PAGE: 2,
  START_CAST_AUTO: 3,
} as const
/**
 * Unlike in MeetingType, NONE is 0 here, so the two must not be exchanged.
 */
export const MeetingSource = { NONE: 0, ADDBAR: 1, APPLICATION: 2, CHAT: 3, GROUP: 4, DIALOG: 5 } as const

export const ResourceType = { SELECT_MEMBERS: 'selectMembers', SCHEDULE_BUSY: 'scheduleBusy' } as const
/**
 * Both values are truthy, so a bare `if (value)` would take NO for YES; compare with YesNo.YES.
 */
export const YesNo = { NO: 1, YES: 2 } as const
export const ImageTextKind = { ONLY_TEXT: 1, ONLY_IMAGE: 2, IMAGE_TEXT_MIXED: 3 } as const
/** What the button below a chat's messages offers first when it could do both. */
export const priorityOfSwitch = { NEW_MESSAGE: 1, ORIGIN: 2 } as const

/**
 * Compare whole strings, with their case: ALERT is in small letters, unlike the others, and
 * CLOSE_DIALOG begins with the full text of INVITE, so a prefix test for an invitation would match
 * both.
 */
export const ScheduleNoticeType = {
  INVITE: 'ZEQ_SCHEDULE_INVITE_NOTICE',
  ALERT: 'zeq_agenda_alert_notice',
  EDIT: 'ZEQ_SCHEDULE_UPDATE_NOTICE',
  DELETE: 'ZEQ_SCHEDULE_CANCEL_NOTICE',
  CLOSE_DIALOG: 'ZEQ_SCHEDULE_INVITE_NOTICE_DONE',
} as const

export const WidgetId = { SCHEDULE_DAY: 'widget.schedule.day', TODO_LIST: 'widget.todo.list' } as const

export const TodoWidgetMessage = {
  TODO_REFRESH: 'todo_refresh',
  TODO_REQUEST_COUNT: 'request_todoCount',
  TODO_COUNT_REPLY: 'request_todoCount_reply',
  TODO_GOTO: 'goto_todo',
  TODO_OEPN: 'open_todo',
  TODO_DONE: 'todo_done',
  TODO_ADD: 'todo_add',
  TODO_IGNORE_CANCEL: 'todo_ignore_cancel',
  TODO_DELETE: 'todo_delete',
  TODO_READ: 'todo_read',
  TODO_SORT_CHANGE: 'todo_sort_change',
} as const

export const AppEditorScene = {
  ACCOUNT_SET: 'accountSet',
  TENANT_SET: 'tenantSet',
  NAV_EDIT: 'navEdit',
} as const

/** Kinds of favourites, as the service numbers them. */
export const favType = {
  dynamic: 1,
  picture: 2,
  voice: 3,
  video: 4,
  link: 5,
  text: 6,
  file: 7,
  merge: 8,
  carte: 9,
  position: 10,
} as const

/** Where an application is opened from. */
export const APP_MODULE_TYPE = {
  UNDO: 1,
  NOTIFY: 2,
  MESSAGE_CARD: 3,
  APPLICATION_CENTER: 4,
  GROUP_APP: 5,
  UNIVERSAL: 6,
} as const
