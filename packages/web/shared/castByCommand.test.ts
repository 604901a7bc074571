/*
 * Checks which of two page actions a cast command reaches and with what fields. Mocks own both
 * actions and are reset before each case, so a case sees just its own call.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { pageActions } from '#common/pageActions'
import { castByCommand } from './castByCommand'

const receiver = vi.fn()
const room = vi.fn()
beforeEach(() => {
  receiver.mockReset()
  room.mockReset()
  pageActions.startBjCast.ownedBy(async () => receiver)
  pageActions.startVideoMeeting.ownedBy(async () => room)
})

it.each([
  [{ code: ' 1234 ', requestId: 'r' }, { code: '1234', isAuto: 1, requestId: 'r' }, undefined],
  [{ params: { type: 'bijie', isAuto: 0 } }, { code: '', isAuto: 0 }, undefined],
  [{ code: 'aBc' }, undefined, { inviteType: 3, roomsCode: 'aBc' }],
  [{ type: 'tencent', code: '99' }, undefined, { inviteType: 3, roomsCode: '99' }],
  [{ code: '0123' }, undefined, { inviteType: 2 }],
  [{ code: 'a1' }, undefined, { inviteType: 2 }],
  [{}, undefined, { inviteType: 2 }],
])('casts by the kind of code: %j', async (command, toReceiver, toRoom) => {
  await castByCommand(command)
  // `lastCall` is undefined for a mock that was not called. The empty array defaults let the
  // destructuring go on, so `cast` or `meeting` ends up undefined, as the else branches expect.
  const [[cast] = [], [meeting] = []] = [receiver.mock.lastCall, room.mock.lastCall]
  if (toReceiver) expect(cast).toMatchObject(toReceiver)
  else expect(cast).toBeUndefined()
  if (toRoom) expect(meeting).toEqual({ openType: 1, source: 2, ...toRoom })
  else expect(meeting).toBeUndefined()
})
