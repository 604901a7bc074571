import { flushPromises } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { $eventbus } from '#common/eventbus'
import { serviceApi } from '#http'
import { startLoginStage } from '../testing/loginStage'
import { openSafeGuardDialog } from './openSafeGuardDialog'

const sendCard = vi.spyOn(serviceApi.pile, 'sendConfirmCardInfo')
const callback = vi.fn()
const closed = vi.fn()
const logout = vi.fn()

beforeEach(() => {
  vi.useFakeTimers()
  startLoginStage()
  for (const call of [sendCard, callback, closed, logout]) call.mockReset()
  $eventbus.$on('logout', logout)
})
afterEach(() => {
  $eventbus.$off('logout')
  vi.useRealTimers()
})

async function open() {
  const { element, close } = openSafeGuardDialog({ businessScene: 'ADD_MEMBER', callback, closed })
  await flushPromises()
  const { businessId: id } = sendCard.mock.lastCall![0]
  return {
    id,
    close,
    text: () => element.textContent,
    isOpen: () => element.isConnected,
    press: (selector: string) => element.querySelector<HTMLElement>(selector)!.click(),
    answer: (action: 'CONFIRMED' | 'REJECTED' | 'RECEIVED' | 'KICKOUT', reqId = id) =>
      $eventbus.$emit('onTwoFactorAuthResult', { action, reqId }),
  }
}

it('goes on once the phone confirms, whatever becomes of the action, and hears no other answer', async () => {
  const [dialog, other] = [await open(), await open()]
  dialog.answer('REJECTED')
  dialog.answer('RECEIVED')
  dialog.answer('CONFIRMED', 'of another client')
  expect([dialog.isOpen(), callback.mock.calls.length]).toEqual([true, 0])

  callback.mockImplementation(() => {
    throw new Error('the action fails')
  })
  dialog.answer('CONFIRMED')
  dialog.answer('CONFIRMED')
  expect(callback.mock.calls).toEqual([[{ securityKey: dialog.id }]])
  expect([closed.mock.calls.length, dialog.isOpen(), other.isOpen()]).toEqual([1, false, true])
  other.answer('KICKOUT')
  expect(logout.mock.calls).toEqual([[{ reason: '您已在其他设备上退出本机的登录' }]])
  other.close()
})

it('sends the question again after ten seconds, and takes it back when closed', async () => {
  const dialog = await open()
  expect(dialog.text()).toContain('10 秒后可重新发送')
  await vi.advanceTimersByTimeAsync(9000)
  expect(dialog.text()).toContain('1 秒后可重新发送')
  await vi.advanceTimersByTimeAsync(1000)
  dialog.press('.again')
  await flushPromises()
  expect(dialog.text()).toContain('10 秒后可重新发送')
  dialog.press('.close')
  const question = { businessId: dialog.id, businessScene: 'ADD_MEMBER' }
  expect(sendCard.mock.calls.map(([card]) => card)).toEqual([
    { ...question, action: 'START' },
    { ...question, action: 'START' },
    { ...question, action: 'CANCEL' },
  ])
  expect([closed.mock.calls.length, callback.mock.calls.length, dialog.isOpen()]).toEqual([1, 0, false])
})
