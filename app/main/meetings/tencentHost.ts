/*
 * Takes the meeting program from loading through initialising and login to the wanted meeting, and
 * tells the page how it goes. `launchMeeting` keeps the request in `held` and starts whatever step
 * the state calls for; from there the callbacks lead on: an initialised program is signed in, and
 * a login runs `act` on `held`. Calls mostly go out through `order` without waiting, and
 * `onTencentSdkCallback` sorts the answers by code and `func`. A watch timer covers the silence in
 * between. The state, `plugin` and `held` are shared by all these steps, so a newer request
 * replaces an older one that is still under way.
 */
import {
  ACTION_TYPE,
  MEETING_STATUS,
  TENCENT_MEETING_ERROR_CODE,
  TENCENT_UNINIT_REASON,
  type TencentCallback,
  type TencentCallbackRecord,
  type TencentLaunchRequest,
} from '#constant/meetings'
import type { Plugin } from '#main/plugins/pluginProcess'
import type { Logger } from '#main/types'
import { MeetingStateManager } from './meetingState'

/**
 * What a plug-in's program reports while it runs. The form of `value` is the provider's own: JSON
 * text for this host, an object for the one in `zhumuHost`.
 */
export interface PluginEvents {
  onHeard(value: unknown): void
  onEnd(): void
}

interface Parts {
  /** Rejects, saying why, when there is no plug-in. */
  startPlugin(events: PluginEvents): Promise<{ plugin: Plugin; isUnsupported: boolean }>
  /** To the main page. */
  tell(data: TencentCallback['data']): void
  /** Windows and macOS ask the client for its own sharing and picker dialogs. */
  isLinux: boolean
  logger: Logger
}

interface Release {
  reason?: string
  force?: boolean
}

const {
  kTMSDKErrorSuccess: success,
  kTMSDKErrorAccountAlreadyLogin: alreadyLoggedIn,
  kTMSDKErrorTokenVerifyFailed: tokenRefused,
  kTMSDKErrorChildProcessCrash: childEnded,
  kTMSDKErrorDuplicateInitCallAlreadyInitialized: alreadyInitialised,
} = TENCENT_MEETING_ERROR_CODE
const { IDLE, LOADING, LOAD_FAILED, LOADING_SUCCESS, INITING, INIT_SUCCESS, INIT_FAILED } = MEETING_STATUS
const { LOGINING, LOGIN_SUCCESS, LOGIN_FAILED } = MEETING_STATUS

/**
 * The places match the request's `inviteType`: 0 starts a meeting, 1 joins one. Any other number,
 * such as -1 for a preload, does nothing after login.
 */
const [startMeeting, joinMeeting, showCastPage, castToRoom] = [0, 1, 2, 3]
/**
 * For a launch when the login already stands, so that only the meeting itself is waited for.
 */
const launchPatience = 20_000
/** The first meeting waits for the program to load and to sign in, too. */
const startPatience = 60_000
/** What the program knows by itself it says at once, unless it hangs. */
const answerPatience = 3000
const hour = 3600

/**
 * Gives an empty record for anything but JSON text of an object: `undefined`, '' and 'null' all
 * become `{}`. Malformed JSON still throws, so callers have to expect that.
 */
function read(text: unknown): Record<string, unknown> {
  const value: unknown = typeof text === 'string' && text ? JSON.parse(text) : undefined
  return typeof value === 'object' && value ? (value as Record<string, unknown>) : {}
}

/** Drives the meeting provider's program: one request at a time, the latest. */
export function createTencentHost({ startPlugin, tell, isLinux, logger }: Parts) {
  let plugin: Plugin | undefined
  // The latest request. Its `extend` goes along with messages to the page, its `loginInfo` signs
  // in, and its `inviteType` decides what follows the login.
  let held: TencentLaunchRequest | undefined
  // Set while a user waits for an answer. `onEnd` and the timer itself also read it as the sign
  // that somebody waits.
  let launchWatch: NodeJS.Timeout | undefined
  // Set when a release was put off because of a meeting; `OnLeaveMeeting` then carries it out.
  let waitsForLeave = false
  /** A meeting, or a cast to a room. */
  let isOngoing = false
  /** Known once the plug-in was started; what runs is left alone. */
  let isUnsupported = false

  const forward = (msg: string) => tell({ extend: held?.extend, msg })
  const report = (record: TencentCallbackRecord) => forward(JSON.stringify(record))
  const state = new MeetingStateManager(record => tell({ msg: JSON.stringify(record) }), logger)

  /** Without waiting: the program answers through its callback. */
  function order(name: string, ...values: unknown[]) {
    // A rejected call is only logged, and without a plug-in nothing happens at all, so callers
    // learn of success through the callback alone.
    plugin?.call(name, ...values).catch((err: unknown) => logger.error('腾讯会议调用失败', { name, err }))
  }

  async function ask(name: string): Promise<unknown> {
    let patience: NodeJS.Timeout | undefined
    const hangs = new Promise<never>((_, failed) => {
      patience = setTimeout(() => failed(new Error(`${name}: no answer`)), answerPatience)
    })
    // The timer is cleared whichever side wins. Without a plug-in this resolves to `undefined` at
    // once.
    return Promise.race([plugin?.call(name), hangs]).finally(() => clearTimeout(patience))
  }

  function stopWatch() {
    clearTimeout(launchWatch)
    launchWatch = undefined
  }

  function fail(reason: string) {
    stopWatch()
    report({ func: 'InitWemeetSDK', result: 'fail', reason })
  }

  /** For a user who waits: he is told when the program says nothing at all. */
  function watchLaunch(patience: number) {
    stopWatch()
    // After the patience has run out, the version question finds out whether the program still
    // lives: an empty version means it hangs. That can take 3 more seconds, so a silent start is
    // told after up to 63.
    launchWatch = setTimeout(async () => {
      launchWatch = undefined
      const version = String(await ask('GetSDKVersion').catch(() => ''))
      logger.warn('腾讯会议版本', { version })
      // the user has begun anew meanwhile
      if (launchWatch) return
      report({ func: 'launchTimeout', result: 'fail', version })
      endStart(version === '')
    }, patience)
  }

  /** An answer that was lost does not come: the next meeting begins anew, and a late one opens nothing. */
  function endStart(hangs: boolean) {
    // Once signed in, the program is sound and only the meeting stayed away, so there is no start
    // to end.
    if (!isStarting()) return
    // Without a request, `act` finds no `inviteType`, which is why a late login opens nothing.
    held = undefined
    // The program still answers and is kept: after `LOGIN_FAILED` the next launch only signs in,
    // after `INIT_FAILED` it initialises again.
    if (!hangs) return state.updateState(state.currentState === LOGINING ? LOGIN_FAILED : INIT_FAILED)
    plugin?.stop()
    plugin = undefined
    state.updateState(LOAD_FAILED)
  }

  // Everything except idle and signed in counts, the failed states included.
  const isStarting = () => ![IDLE, LOGIN_SUCCESS].includes(state.currentState as typeof IDLE)

  /** The program went while somebody used it, or waited for it. */
  function breakOff() {
    // what waits for the end of the meeting would wait for ever
    if (isOngoing) report({ func: 'OnLeaveMeeting', code: String(success) })
    isOngoing = false
    waitsForLeave = false
    fail('视频会议组件意外退出，请重试')
  }

  function onEnd() {
    // Has to be read first, because the lines below clear the watch and change the state that it
    // depends on.
    const wasStarting = isStarting() || launchWatch !== undefined
    logger.error('子进程退出')
    plugin = undefined
    stopWatch()
    if (wasStarting) state.updateState(LOAD_FAILED)
    if (wasStarting || isOngoing) breakOff()
    state.resetState()
  }

  async function load(): Promise<Plugin> {
    if (plugin) return plugin
    logger.info('加载腾讯会议SDK')
    state.updateState(LOADING)
    try {
      // The events are handed over at the start, so an end during loading or initialising is heard
      // as well.
      const started = await startPlugin({ onHeard: onTencentSdkCallback, onEnd })
      plugin = started.plugin
      isUnsupported = started.isUnsupported
    } catch (error) {
      state.updateState(LOAD_FAILED)
      throw error
    }
    state.updateState(LOADING_SUCCESS)
    return plugin
  }

  async function initialise({ initArr }: TencentLaunchRequest) {
    if (isUnsupported) return fail('当前架构暂不支持视频会议')
    state.updateState(INITING)
    const loaded = await load()
    try {
      // Must come before `InitWemeetSDK`: the result of initialising arrives through this
      // callback, and so does every later step.
      await loaded.callWithListener('SetCallback')
      await loaded.call('InitWemeetSDK', ...initArr)
      logger.info('腾讯会议初始化完成')
    } catch (error) {
      // its end has been told
      if (plugin !== loaded) return
      // what does not even start is loaded anew the next time
      loaded.stop()
      plugin = undefined
      state.updateState(LOAD_FAILED)
      throw error
    }
  }

  // `source` tells why: 0 is the login of a start, 1 follows a refreshed token, 2 repeats it for a
  // user already signed in. Only 0 shows the page a login, so a repeated one does not disturb its
  // state.
  function logIn(source: 0 | 1 | 2) {
    const { sso_url: address, id_token: token } = held?.loginInfo ?? {}
    if (!address || !token) {
      logger.warn('sso_url is empty!!')
      return fail('视频会议初始化失败，请重试')
    }
    logger.info('腾讯会议执行登录', { source })
    if (!state.silent) watchLaunch(source === 2 ? launchPatience : startPatience)
    if (source === 0) state.updateState(LOGINING)
    order('Login', address + token)
  }

  function startCast() {
    const { roomsCode, password = '' } = held?.extend ?? {}
    if (roomsCode) order('StartScreenCast', JSON.stringify({ rooms_code: roomsCode, password }))
  }

  function join() {
    const { joinInfo } = held ?? {}
    logger.info('加入会议')
    // the code follows, and with it the meeting
    if (joinInfo && /^https?:/i.test(joinInfo.meeting_code))
      order('ParseMeetingInfoUrl', joinInfo.meeting_code)
    else order('JoinMeetingByJSON', JSON.stringify(joinInfo ?? {}))
  }

  const afterLogin: Record<number, () => void> = {
    [startMeeting!]: () => order('QuickMeeting'),
    [joinMeeting!]: join,
    [showCastPage!]: () => order('ShowScreenCastView'),
    [castToRoom!]: startCast,
  }
  const act = () => afterLogin[held?.inviteType ?? -1]?.()

  /** Once for each request: the next refusal is final. */
  async function refreshToken(text: string) {
    const { loginInfo } = held ?? {}
    logger.warn('鉴权失败,重新登录', { hasLoginInfo: Boolean(loginInfo) })
    // A failed refresh becomes -1 and so counts as a refusal. Without `loginInfo`, as after an
    // earlier refresh, nothing is asked and the login fails.
    const answer = loginInfo && (await plugin?.call('RefreshSDKToken', loginInfo.sdkToken).catch(() => -1))
    // Runs before the login data is dropped below, since `logIn` reads it from `held`.
    if (answer === 0) logIn(1)
    else {
      state.updateState(LOGIN_FAILED)
      forward(text)
      // the page tells of refused logins alone
      if (read(text).func !== 'OnLogin') fail('视频会议初始化失败，请重试')
    }
    // Dropping the data is what limits refreshing to once. A request that came during the wait has
    // data of its own, which this comparison leaves alone.
    if (held?.loginInfo === loginInfo) held = held && { ...held, loginInfo: undefined }
  }

  function release() {
    waitsForLeave = false
    // The plug-in stays loaded; only the callback resets the state, and the next launch
    // initialises the same program again.
    order('UninitWemeetSDK', JSON.stringify({ force: true }))
  }

  // What a success leads to, by `func`. Messages without an entry go to the page unchanged, while
  // an entry has to forward its text itself if the page is to hear of it.
  const succeeded: Record<string, (text: string, record: TencentCallbackRecord) => void> = {
    OnSDKInitializeResult() {
      state.updateState(INIT_SUCCESS)
      if (!isLinux) {
        order('SetNeedShareCallback', true, false)
        order('EnableInviteUsersCallback', true, false)
      }
      logIn(0)
    },
    OnLogin(text) {
      state.updateState(LOGIN_SUCCESS)
      act()
      forward(text)
    },
    OnParseMeetingInfoUrl(_text, { msg }) {
      const { meeting_code } = (msg ?? {}) as { meeting_code?: string }
      // Second half of joining by address: the code '12' is sent on as `{"meeting_code":"12"}`.
      if (meeting_code) order('JoinMeetingByJSON', JSON.stringify({ meeting_code }))
    },
    OnSDKUninitializeResult() {
      waitsForLeave = false
      state.resetState()
      logger.info('释放腾讯会议SDK')
    },
    OnLogout() {
      state.resetState()
      logger.info('腾讯会议退出登录成功')
    },
    OnJoinMeeting(text) {
      isOngoing = true
      forward(text)
    },
    OnActionResult(text, { param }) {
      const { action_type: type } = (param ?? {}) as { action_type?: unknown }
      // Other actions also end up here and must not count as ongoing. `Number` treats 13 and '13'
      // alike, and a missing type equals nothing.
      if (Number(type) === ACTION_TYPE.StartScreenCast) isOngoing = true
      forward(text)
    },
    OnLeaveMeeting(text) {
      isOngoing = false
      forward(text)
      if (waitsForLeave) release()
    },
  }

  // Looked up by code before `func` is considered, so a refused token is refreshed whichever
  // message carries it.
  const refused: Record<number, (text: string) => void> = {
    [childEnded]() {
      if (isStarting() || isOngoing) breakOff()
      state.resetState()
      logger.warn('子进程退出')
    },
    // The aim is reached even though the call was refused, so it goes on to the login as after a
    // success.
    [alreadyInitialised](text) {
      state.updateState(INIT_SUCCESS)
      logIn(0)
      forward(text)
    },
    [tokenRefused]: text => void refreshToken(text),
    /** Said again, it would cover the page after the meeting has begun. */
    [alreadyLoggedIn]() {
      if (state.currentState !== LOGIN_SUCCESS) state.updateState(LOGIN_SUCCESS)
    },
  }

  /** A start that has failed is over: the next one begins anew. */
  function onFailure(text: string, { func }: TencentCallbackRecord) {
    // `LOGIN_FAILED` keeps the initialised program for another login, while `INIT_FAILED` below
    // makes the next launch initialise again.
    if (func === 'OnLogin') state.updateState(LOGIN_FAILED)
    if (func === 'OnSDKInitializeResult') {
      state.updateState(INIT_FAILED)
      fail('视频会议初始化失败，请重试')
    }
    forward(text)
  }

  function onTencentSdkCallback(text: unknown) {
    // Any message, even an unreadable one, shows that the program is alive. It has to come first,
    // because a step below may set a new watch.
    stopWatch()
    let record: TencentCallbackRecord
    try {
      record = read(text) as unknown as TencentCallbackRecord
    } catch (err) {
      return logger.error('解析腾讯会议回调数据失败', { err })
    }
    const { func, code } = record
    // the rest opens a meeting to whoever reads it
    logger.info('腾讯会议回调', { func, code })
    if (typeof text !== 'string' || !func) return
    // '0' becomes 0 and succeeds; '-5003' has no entry in `refused` and fails. A missing code
    // becomes NaN, which matches nothing and so counts as a failure.
    const result = Number(code)
    if (result === success) (succeeded[func] ?? forward)(text, record)
    else (refused[result] ?? onFailure)(text, record)
  }

  const meetingInfo = async () => (plugin ? String((await ask('GetCurrentMeetingInfo')) || '{}') : '{}')
  // The answer wraps JSON text in JSON: `{"data":"{\"is_in_meeting\":1}"}` gives 1. Without a
  // plug-in it is 0, and a program that hangs makes it reject after 3 seconds.
  const inTencentMeeting = async () => Number(read(read(await meetingInfo()).data).is_in_meeting ?? 0)

  // `LOGIN_FAILED` is left out on purpose of the flow in `launchMeeting`, which signs in again
  // there without initialising.
  const canBeginAnew = [IDLE, LOAD_FAILED, INIT_FAILED] as string[]

  return {
    state,
    inTencentMeeting,
    getCurrentInfo: meetingInfo,
    // True from the first step of a start, not only once initialising has succeeded.
    isSDKInit: () => !canBeginAnew.includes(state.currentState),
    isSDKLogin: () => state.currentState === LOGIN_SUCCESS,

    async launchMeeting(request: TencentLaunchRequest) {
      // A launch during a preload turns it into one with a waiting user, so later logins are
      // watched again.
      state.silent = false
      logger.info('调用视频会议', { state: state.currentState })
      // Replaced before the state is looked at: a start already under way will then do this
      // request after its login.
      held = request
      if (state.currentState === LOGIN_SUCCESS) {
        // The answer is not awaited; the meeting is ordered right behind it, as the login already
        // stands.
        logIn(2)
        return act()
      }
      if (state.currentState === INIT_SUCCESS || state.currentState === LOGIN_FAILED) return logIn(0)
      watchLaunch(startPatience)
      // A start is running and its callbacks will lead to the meeting; a second one would
      // initialise twice.
      if (!canBeginAnew.includes(state.currentState)) return
      try {
        await initialise(request)
      } catch (error) {
        // the caller tells
        stopWatch()
        throw error
      }
    },

    /** So that the user's first meeting need not wait. */
    async initAndLogin(request: TencentLaunchRequest) {
      logger.info('预加载视频会议')
      // Comes before `held` is set, so that a preload never replaces the request of a user who is
      // waiting.
      if (!canBeginAnew.includes(state.currentState)) return
      state.silent = true
      held = request
      await initialise(request)
    },

    async unIniteSDK({ reason, force }: Release = {}) {
      if (!plugin || state.currentState === IDLE) return { skipped: true, inMeeting: false }
      // Only this reason without `force` respects a meeting; any other release goes ahead even
      // during one.
      const mayWait = !force && reason === TENCENT_UNINIT_REASON.DELAY_RELEASE
      if (mayWait && (await inTencentMeeting())) {
        waitsForLeave = true
        logger.info('当前正在腾讯会议中，跳过释放腾讯会议SDK', { reason })
        return { skipped: true, inMeeting: true }
      }
      await plugin.call('UninitWemeetSDK', JSON.stringify({ force: true }))
      return { skipped: false, inMeeting: false }
    },

    async leaveMeeting() {
      if (!(await inTencentMeeting())) return { inMeeting: false }
      logger.info('退出腾讯会议')
      await plugin?.call('LeaveMeeting', 2)
      return { inMeeting: true }
    },

    uploadLogs() {
      const now = new Date()
      // `setMinutes` returns the start of the present hour in milliseconds. At 14:37 the span runs
      // from 12:00 to 15:00, sent as text in seconds.
      const begun = Math.floor(now.setMinutes(0, 0, 0) / 1000)
      order('ActiveUploadLogs', String(begun - 2 * hour), String(begun + hour), '')
    },

    showMeetingView: () => order('BringInMeetingViewTop'),
    showScreenCastView: () => order('ShowScreenCastView'),
    decodeUltrasoundScreenCastCode: () => order('DecodeUltrasoundScreenCastCode'),
    discoverNearScreenCastCode: (start: unknown) =>
      order('DiscoverNearScreenCastCode', JSON.stringify({ start: Boolean(start) })),
    startCast,

    setUserConfiguration(key: string, value: unknown = {}) {
      if (!plugin) return logger.warn('腾讯会议SDK未初始化，无法设置用户配置')
      if (!key) return logger.warn('配置项key不能为空')
      // Text goes through unchanged, everything else as JSON, so a value left out arrives as '{}'.
      order('SetUserConfiguration', key, typeof value === 'string' ? value : JSON.stringify(value))
    },
    getUserConfiguration(key: string) {
      if (!plugin) return logger.warn('腾讯会议SDK未初始化，无法获取用户配置')
      if (!key) return logger.warn('配置项key不能为空')
      order('GetUserConfiguration', key)
    },

    stop() {
      stopWatch()
      plugin?.stop()
      plugin = undefined
    },
  }
}
