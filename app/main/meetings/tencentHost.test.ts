/*
 * Runs the host against a fake plug-in and checks what it calls, tells the page and logs. `start`
 * builds both; a test sets the next answers, launches, and compares the recorded names and states.
 * The fake speaks through `onHeard` while a call is still running, so a plain launch has gone
 * through login by the time `launchMeeting` resolves. Time is faked, so that the long waits pass
 * at once.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { TencentCallbackRecord, TencentLaunchRequest } from '#constant/meetings'
import { createTencentHost, type PluginEvents } from './tencentHost'

const secret = 'top-secret'
const initArr: TencentLaunchRequest['initArr'] = ['id', secret, '/log', 'name', '/icon', 'zh-cn', '']
const request = (changes: Partial<TencentLaunchRequest> = {}): TencentLaunchRequest => ({
  initArr,
  loginInfo: { sso_url: 'https://sso/?t=', id_token: secret, sdkToken: secret },
  inviteType: 0,
  ...changes,
})

/** A host whose plug-in answers each call as the test says, and otherwise well. */
function start() {
  const calls: [name: string, ...values: unknown[]][] = []
  const told: TencentCallbackRecord[] = []
  const lines: unknown[] = []
  // The code for the next call of that name, used once; without one the answer is '0'. Two words
  // are special: 'none' keeps silent, and 'end' ends the program in the middle of the call.
  const answers: Record<string, string | undefined> = {}
  // What the call's own promise resolves to, apart from the callback. Unlike `answers`, these stay
  // for later calls.
  const results: Record<string, unknown> = {}
  let events: PluginEvents | undefined
  let isInstalled = true
  // Works only after a launch has started the plug-in, since `events` is handed over there.
  const say = (record: object) => events!.onHeard(JSON.stringify(record))
  // The calls that are answered through the callback, and the `func` under which each answer
  // comes.
  const func: Record<string, string> = {
    InitWemeetSDK: 'OnSDKInitializeResult',
    Login: 'OnLogin',
    UninitWemeetSDK: 'OnSDKUninitializeResult',
  }
  async function call(name: string, ...values: unknown[]) {
    calls.push([name, ...values])
    const code = answers[name] ?? '0'
    delete answers[name]
    if (code === 'end') {
      events!.onEnd()
      throw new Error('ended')
    }
    // The callback comes before the call's promise settles, so the host must cope with an answer
    // while it still awaits the call.
    if (func[name] && code !== 'none') say({ func: func[name], code, msg: 'reason' })
    return results[name]
  }
  const log = (...line: unknown[]) => void lines.push(line)
  const host = createTencentHost({
    async startPlugin(given) {
      if (!isInstalled) throw new Error('not installed')
      events = given
      return { plugin: { call, callWithListener: call, stop() {} }, isUnsupported: false }
    },
    tell: ({ msg }) => void told.push(JSON.parse(msg) as TencentCallbackRecord),
    isLinux: true,
    logger: { debug: log, info: log, warn: log, error: log, fatal: log },
  })
  return {
    host,
    calls,
    names: () => calls.map(([name]) => name),
    states: () => told.flatMap(({ func: name, result }) => (name === 'OnMeetingStateChange' ? result : [])),
    told,
    lines,
    answers,
    results,
    say,
    end: () => events!.onEnd(),
    uninstall: () => (isInstalled = false),
  }
}

// Must come before a host sets its first timer, or that timer would run in real time.
beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/**
 * Lets pending promises go on without any time passing; needed where the host awaits an answer
 * that no test line awaits.
 */
const settle = () => vi.advanceTimersByTimeAsync(0)

it('loads, initialises, logs in and starts, and does the next meeting at once', async () => {
  const { host, names, states, say, told, lines } = start()
  await host.launchMeeting(request())
  expect(names()).toEqual(['SetCallback', 'InitWemeetSDK', 'Login', 'QuickMeeting'])
  expect(states()).toEqual([
    'initing',
    'loading_node',
    'loading_success',
    'init_success',
    'logining',
    'login_success',
  ])
  say({ func: 'OnJoinMeeting', code: '0', param: { password: secret } })
  expect(told.at(-1)).toMatchObject({ func: 'OnJoinMeeting', param: { password: secret } })
  // The page needs the password to work with the meeting, but neither it nor the tokens may reach
  // the log.
  expect(JSON.stringify(lines)).not.toContain(secret)

  const join = { inviteType: 1, joinInfo: { meeting_code: 'https://meet/x' } }
  await host.launchMeeting(request(join))
  // The first four calls belong to the first meeting. An address is sent for parsing, and joining
  // waits for the code that comes back.
  expect(names().slice(4)).toContain('ParseMeetingInfoUrl')
  expect(names()).not.toContain('JoinMeetingByJSON')
  say({ func: 'OnParseMeetingInfoUrl', code: '0', msg: { meeting_code: '12' } })
  expect(names().at(-1)).toBe('JoinMeetingByJSON')
})

it('begins anew after every way to fail', async () => {
  const { host, names, states, answers, end, told, uninstall } = start()
  // A code without a handler of its own: the host marks the login as failed and passes the message
  // on.
  answers.Login = '-5003'
  await host.launchMeeting(request())
  expect(states().at(-1)).toBe('login_failed')
  expect(told.at(-1)).toMatchObject({ func: 'OnLogin', code: '-5003' })
  // The program is still initialised after a refused login, so the new launch only has to sign in
  // again.
  await host.launchMeeting(request())
  expect(names().slice(-2)).toEqual(['Login', 'QuickMeeting'])

  end()
  expect(states().at(-1)).toBe('idle')
  answers.InitWemeetSDK = '-1001'
  await host.launchMeeting(request())
  expect(states().at(-1)).toBe('init_failed')
  await host.launchMeeting(request())
  expect(host.isSDKLogin()).toBe(true)

  end()
  // The program ends inside the initialising call, so both `onEnd` and the rejected call could
  // tell of it; the user must read it just once.
  answers.InitWemeetSDK = 'end'
  told.length = 0
  await host.launchMeeting(request())
  expect(told.filter(({ result }) => result === 'fail')).toMatchObject([
    { reason: '视频会议组件意外退出，请重试' },
  ])
  await host.launchMeeting(request())
  expect(host.isSDKLogin()).toBe(true)

  end()
  uninstall()
  // Twice, because a failed load must leave a state from which the next launch tries to load
  // again, and rejects again.
  for (const _attempt of [1, 2]) {
    await expect(host.launchMeeting(request())).rejects.toThrow('not installed')
    expect(states().at(-1)).toBe('load_failed')
  }
})

it.each([
  ['a meeting', { func: 'OnJoinMeeting', code: '0' }],
  ['a cast to a room', { func: 'OnActionResult', code: '0', param: { action_type: 13 } }],
])('tells that %s is over when the program ends', async (_what, begun) => {
  const { host, end, say, told } = start()
  await host.launchMeeting(request())
  // Gives what the page hears beyond state changes, each as `func` with its reason attached.
  const hearEnd = () => {
    told.length = 0
    end()
    return told.flatMap(({ func, reason = '' }) => (func === 'OnMeetingStateChange' ? [] : func + reason))
  }
  // The page hears that the meeting is over first, and then why.
  say(begun)
  expect(hearEnd()).toEqual(['OnLeaveMeeting', 'InitWemeetSDK视频会议组件意外退出，请重试'])

  await host.launchMeeting(request())
  say(begun)
  // After a regular leave nobody uses the program, so its end is no failure to tell of.
  say({ func: 'OnLeaveMeeting', code: '0' })
  expect(hearEnd()).toEqual([])
})

it('refreshes a refused token once for each request', async () => {
  const { host, names, answers, results, told, say } = start()
  results.RefreshSDKToken = 0
  // Only the first login is refused; the one after the refresh gets the usual '0'.
  answers.Login = '-1019'
  await host.launchMeeting(request())
  await settle()
  expect(names().slice(-3)).toEqual(['RefreshSDKToken', 'Login', 'QuickMeeting'])
  // The refresh has used up the request's login data, so this second refusal is final and goes to
  // the page.
  say({ func: 'OnLogin', code: '-1019' })
  await settle()
  expect(names().filter(name => name === 'RefreshSDKToken')).toHaveLength(1)
  expect(told.at(-1)).toMatchObject({ func: 'OnLogin', code: '-1019' })
})

it('lets a meeting end before a release that can wait', async () => {
  const { host, names, results, say } = start()
  expect(await host.unIniteSDK()).toEqual({ skipped: true, inMeeting: false })
  await host.launchMeeting(request())
  // The meeting info is JSON whose `data` is JSON text again, so the host has to read it twice.
  results.GetCurrentMeetingInfo = JSON.stringify({ data: JSON.stringify({ is_in_meeting: 1 }) })
  const reason = 'delayRelease'
  expect(await host.unIniteSDK({ reason })).toEqual({ skipped: true, inMeeting: true })
  expect(names()).not.toContain('UninitWemeetSDK')
  // The end of the meeting sets off the postponed release, whose answer puts the state back to
  // idle.
  say({ func: 'OnLeaveMeeting', code: '0' })
  expect(names().at(-1)).toBe('UninitWemeetSDK')
  expect(host.isSDKInit()).toBe(false)
})

it('tells once when a launch stays without any answer', async () => {
  const { host, told, answers } = start()
  const timeouts = () => told.filter(({ func }) => func === 'launchTimeout')
  await host.launchMeeting(request())
  // Any answer, even a refusal, stops the watch, so '-1012' gives no timeout; silence gives
  // exactly one.
  for (const [code, expected] of [
    ['-1012', 0],
    ['none', 1],
  ] as const) {
    answers.Login = code
    await host.launchMeeting(request())
    await vi.advanceTimersByTimeAsync(60_000)
    expect(timeouts()).toHaveLength(expected)
  }
})

it.each([false, true])(
  'begins anew when the login had no answer in time; it comes late: %s',
  async isLate => {
    const { host, names, answers, say } = start()
    answers.Login = 'none'
    await host.launchMeeting(request())
    await vi.advanceTimersByTimeAsync(60_000)
    // By now the request has been dropped, so a late success signs in but opens no meeting. The
    // next launch must work from either state.
    if (isLate) say({ func: 'OnLogin', code: '0' })
    expect(names()).not.toContain('QuickMeeting')
    await host.launchMeeting(request())
    expect(names()).toContain('QuickMeeting')
  },
)

it.each(['InitWemeetSDK', 'Login'])('tells whoever waits that the program hangs: %s', async hanging => {
  const { host, told, answers, results } = start()
  const timeouts = () => told.filter(({ func }) => func === 'launchTimeout')
  answers[hanging] = 'none'
  // Promises that never settle stand for a program that hangs, so that the host's own time limit
  // has to end the wait.
  results.GetSDKVersion = results.GetCurrentMeetingInfo = new Promise(() => {})
  await host.initAndLogin(request({ inviteType: -1 }))
  // A preload has no user waiting, so even 70 seconds of silence are not told.
  await vi.advanceTimersByTimeAsync(70_000)
  expect(timeouts()).toHaveLength(0)
  // The expectation is attached before time moves on, or the rejection would come while nothing
  // handles it.
  const state = expect(host.inTencentMeeting()).rejects.toThrow('GetCurrentMeetingInfo')
  await vi.advanceTimersByTimeAsync(3000)
  await state
  await host.launchMeeting(request())
  // The launch joins the stuck start: 60 seconds of patience and 3 for the version question make
  // 63, within these 70.
  await vi.advanceTimersByTimeAsync(70_000)
  expect(timeouts()).toHaveLength(1)
  // it was ended, and is loaded anew
  await host.launchMeeting(request())
  expect(host.isSDKLogin()).toBe(true)
})
