import { expect, it } from 'vitest'
import { FakeClock } from '#common/testing/fakeClock'
import { createImSession } from './imSession'
import { type Tokens } from './tokens'

it('is offline at once after a failure, and after a closed socket when it does not open again soon', () => {
  const clock = new FakeClock()
  let isOnline = true
  const { callbacks } = createImSession({
    tokens: {} as Tokens,
    chat: { login() {} },
    clock,
    user: () => undefined,
    onLoggedIn() {},
    setOnline: state => void (isOnline = state),
    onOpened: () => void (isOnline = true),
  })
  function isOnlineAfter(errorCode: number | string, time: number) {
    callbacks.onConnectError({ errorCode, message: '连接失败' })
    clock.advance(time)
    return isOnline
  }
  expect(isOnlineAfter(408, 0)).toBe(false)
  callbacks.onOpened()

  expect(isOnlineAfter('1006', 1500)).toBe(true)
  callbacks.onOpened()
  // attempts that fail in the same way do not begin the wait anew
  expect([isOnlineAfter(1006, 1500), isOnlineAfter(1006, 500)]).toEqual([true, false])
})
