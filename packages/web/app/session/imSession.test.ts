import { expect, it } from 'vitest'
import { FakeClock } from '#common/testing/fakeClock'
import { createImSession } from './imSession'
import type { Tokens } from './tokens'

function setUp() {
  const clock = new FakeClock()
  let isOnline = true
  let logins = 0
  const session = createImSession({
    tokens: { validateToken: async () => void logins++ } as Partial<Tokens> as Tokens,
    chat: { login() {} },
    clock,
    user: () => undefined,
    onLoggedIn() {},
    setOnline: state => void (isOnline = state),
    onOpened: () => void (isOnline = true),
  })
  const isOnlineIn = (time: number) => {
    clock.advance(time)
    return isOnline
  }
  return { ...session, clock, isOnlineIn, logins: () => logins }
}

it('is offline at once after a failure, and after a closed socket when it does not open again soon', () => {
  const { callbacks, isOnlineIn } = setUp()
  callbacks.onOpened()
  function isOnlineAfter(errorCode: number | string, time: number) {
    callbacks.onConnectError({ errorCode, message: '连接失败' })
    return isOnlineIn(time)
  }
  expect(isOnlineAfter(408, 0)).toBe(false)
  callbacks.onOpened()

  expect(isOnlineAfter('1006', 1500)).toBe(true)
  callbacks.onOpened()
  // attempts that fail in the same way do not begin the wait anew
  expect([isOnlineAfter(1006, 1500), isOnlineAfter(1006, 500)]).toEqual([true, false])
})

it('is offline when the first connection does not come, whatever holds it up', () => {
  const { awaitConnection, callbacks, isOnlineIn } = setUp()
  awaitConnection()
  // to connect takes longer at a start, and is no break
  callbacks.onConnectError({ errorCode: 1006 })
  expect([isOnlineIn(14_900), isOnlineIn(100)]).toEqual([true, false])
  callbacks.onOpened()
  expect(isOnlineIn(60_000)).toBe(true)
  // a refused token leads to new requests, which may stay without an answer
  callbacks.onAuthError()
  expect([isOnlineIn(1500), isOnlineIn(500)]).toEqual([true, false])
})

it.each(['onAuthError', 'onServerError'] as const)('logs in again after %s, less and less often', refusal => {
  const { callbacks, clock, logins } = setUp()
  for (const pause of [0, 1000, 2000]) {
    const before = logins()
    callbacks[refusal]()
    clock.advance(pause - 1)
    expect(logins()).toBe(before)
    clock.advance(1)
    expect(logins()).toBe(before + 1)
  }
})
