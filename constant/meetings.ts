/** What the host of the meeting provider's program is doing. */
export const MEETING_STATUS = {
  IDLE: 'idle',
  LOADING: 'loading_node',
  LOAD_FAILED: 'load_failed',
  LOADING_SUCCESS: 'loading_success',
  INITING: 'initing',
  INIT_SUCCESS: 'init_success',
  INIT_FAILED: 'init_failed',
  LOGINING: 'logining',
  LOGIN_SUCCESS: 'login_success',
  LOGIN_FAILED: 'login_failed',
} as const
export type MeetingStatus = (typeof MEETING_STATUS)[keyof typeof MEETING_STATUS]

/** A release for this reason waits until the user has left his meeting. */
export const TENCENT_UNINIT_REASON = { DELAY_RELEASE: 'delayRelease' } as const

/** What an "OnActionResult" reports on, there as text. */
export const ACTION_TYPE = {
  ShowPreMeetingView: 0,
  ShowScreenCastView: 1,
  ShowHistoricalMeetingView: 2,
  ShowMeetingDetailView: 3,
  ShowJoinMeetingView: 4,
  ShowScheduleMeetingView: 5,
  ShowMeetingSettingView: 6,
  ClosePreMeetingView: 7,
  QueryMeetingInfo: 8,
  InviteUsers: 9,
  QueryLocalRecordInfo: 10,
  Transcode: 11,
  DecodeUltrasoundScreenCastCode: 12,
  StartScreenCast: 13,
  ShowUploadLogsView: 14,
  DiscoverNearScreenCastCode: 15,
  ShowAIAssistantView: 16,
  ShowVoiceRecordView: 17,
  ShowRoomsControllerView: 18,
  OpenPrivacyPage: 19,
} as const

/** Results that the client handles by name, or whose words it knows. */
export const TENCENT_MEETING_ERROR_CODE = {
  kTMSDKErrorSuccess: 0,
  kTMSDKErrorUserNotAuthorized: -1006,
  kTMSDKErrorUserInMeeting: -1007,
  kTMSDKErrorAccountAlreadyLogin: -1012,
  kTMSDKErrorSdkNotInitialized: -1013,
  kTMSDKErrorTokenVerifyFailed: -1019,
  kTMSDKErrorChildProcessCrash: -1020,
  kTMSDKErrorNoUltrasoundCastCode: -1039,
  kTMSDKErrorNoUltrasoundAbility: -1041,
  kTMSDKErrorNoCastAbility: -1042,
  kTMSDKErrorRoomsCodeError: -1043,
  kTMSDKErrorNoScreenCapturePermission: -1044,
  kTMSDKErrorPasswordError: -1045,
  kTMSDKErrorJoinMeetingFail: -1046,
  kTMSDKErrorShareFail: -1047,
  kTMSDKErrorActionRefused: -1048,
  kTMSDKErrorNoExtendCastDriver: -1066,
  kTMSDKErrorDuplicateInitCallAlreadyInitialized: -1070,
  kTMSDKErrorAlreadyJoinedInOtherDevice: -1076,
  kTMSDKScreenCastServerOperationLimited: -5008,
  kTMSDKScreenCastXmppTimeout: -5009,
  kTMSDKScreenCastNetEstablishingFailed: -5010,
  kTMSDKScreenCastQueryCastCodeServerError: -5011,
} as const

/** Codes from the first to the last, with what they have in common. */
const groups: [first: number, last: number, words: string][] = [
  [-1001, -1013, '腾讯会议操作失败'],
  [-1015, -1030, '腾讯会议操作失败'],
  [-1032, -1035, '腾讯会议操作失败'],
  [-1037, -1048, '腾讯会议操作失败'],
  [-1050, -1058, '腾讯会议操作失败'],
  [-1060, -1077, '腾讯会议操作失败'],
  [-2002, -2006, '邀请成员失败'],
  [-3001, -3012, '呼叫或日志上传失败'],
  [-4001, -4009, '切换布局失败'],
  [-5001, -5007, '登录会议服务失败'],
  [-5008, -5011, '无线投屏失败'],
]

const grouped = groups.flatMap(([first, last, words]) =>
  Array.from({ length: first - last + 1 }, (_, step) => [
    String(first - step),
    `${words}（${first - step}）`,
  ]),
)

/** What a failure says to the user, by its code as text. */
export const ERROR_MESSAGES: Readonly<Record<string, string>> = {
  ...Object.fromEntries(grouped),
  '-1006': '未登录。在入会、投屏、显示会前界面之前没有成功登录。',
  '-1007': '已在会议中。在入会、投屏、显示会前界面的时候，用户在会议中，需先退出。',
  '-1012': '账号已登录，重复登录调用',
  '-1013': 'SDK未初始化',
  '-1039': '未发现超声波投屏码',
  '-1041': '未开启超声波功能',
  '-1042': '未开启投屏功能',
  // the blank belongs to it
  '-1043': '投屏码错误 ',
  '-1044': '没有屏幕录制权限',
  '-1045': '密码错误',
  '-1046': '加入会议失败',
  '-1047': '共享屏幕失败',
  '-1048': '拒绝此操作',
  '-1066': '无线投屏安装扩展屏驱动失败，权限不足，请提权后重试',
  '-1076': '您已经在其他设备上加入此会议,投屏入会失败',
  '-5008': '无线投屏服务操作限频',
  '-5009': '投屏码返回超时',
  '-5010': '无线投屏网络连接失败',
  '-5011': '获取无线投屏码失败',
}

/** At one of the providers of meetings: starts or joins a meeting, or casts this screen to a room. */
export interface MeetingRequest {
  /** A `MeetingInviteType`. Left out, a meeting starts. */
  inviteType?: number | string
  /** The user's own when left out. */
  tenantId?: string
  /** A `MeetingType`. Left out, the user's rights decide, or he does. */
  openType?: number
  /** Digits, possibly with blanks or dashes, or a link. */
  meetingCode?: number | string
  /** The provider's page, for users who may not use the provider here. */
  joinUrl?: string
  /** A `MeetingSource`: where it was asked for. */
  source?: number
  /** The room to cast to. */
  roomsCode?: string
  password?: string
  /** False leaves the screen free while the meeting is being prepared. */
  showLoading?: boolean
  /** The chat that the meeting is started from. */
  chatId?: string
  chatType?: string
  chatName?: string
  vltUserId?: string
  /** Filled in on the way: the provider, and what the user chose in the dialog. */
  meetingType?: number
  subject?: string
  personalMeeting?: unknown
}

/** What the provider's program tells. It travels as JSON text. */
export interface TencentCallbackRecord {
  func: string
  /** Decimal text; "0" is success. What the client tells by itself has none. */
  code?: string
  msg?: unknown
  param?: unknown
  result?: string
  reason?: string
  version?: string
}

/** The data of "tencent-callback". */
export interface TencentCallback {
  action: 'tencent-callback'
  data: {
    /** Of the request that runs; absent when only the state has changed. */
    extend?: MeetingRequest
    /** A `TencentCallbackRecord` as JSON text. */
    msg: string
  }
}

export interface TencentLaunchRequest {
  /** Id, token, log folder, shown name, icon, language, and an empty text. */
  initArr: [string, string, string, string, string, 'zh-cn' | 'en-us', '']
  loginInfo?: { sso_url: string; id_token: string; sdkToken: string }
  inviteType: number
  joinInfo?: { meeting_code: string }
  extend?: MeetingRequest
}

export interface ZhumuStartRequest {
  userZAK: string
  /** 0 starts the user's own meeting, 1 joins one. */
  type: number
  meetingNum: number
  userID: string
  userName: string
  /** 1 English, 2 Simplified, 3 Traditional Chinese. */
  language: 1 | 2 | 3
  /** Comes back with every result. */
  extend: { source?: number; meetingCode: string; inviteType: number; chatId: string; chatType: string }
}

/** What the window that casts the screen is asked for, on "dataSync.webPageInfo". */
export interface CastRequest {
  /** Ends the running cast; all else is ignored. */
  stop?: boolean
  code?: string
  /** 1 casts by itself. */
  isAuto?: 0 | 1
  /** 1 tells that a command has come. */
  isTip?: 0 | 1
  /** Of the program that waits for the answer. */
  requestId?: string
  userInfo?: {
    token?: string
    qz_id?: string
    tenant_id?: string
    newMsgIgnoreInCasting?: boolean
    [field: string]: unknown
  }
}
