import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import { $eventbus } from '#common/eventbus'
import { pageActions } from '#common/pageActions'
import { getGroupInfoById } from '#http/callbacks/groups'
import { createTestCache } from '#im/cache/testing/testCache'
import { connectStore } from '#web/base'
import type { NotificationMessage } from './notification'
import { openNotification } from './openNotification'

vi.mock(import('#http/callbacks/groups'), async original => ({
  ...(await original()),
  getGroupInfoById: vi.fn(),
}))

const message = (zeqdata: object) =>
  ({ id: 'n1', status: 'read', data: { extend: { zeqdata } } }) as unknown as NotificationMessage

beforeEach(() => {
  setActivePinia(createPinia())
  connectStore()
})

test('opens a group that this computer has not heard of yet', async () => {
  const { cache } = createTestCache()
  const goToMessage = vi.fn()
  $eventbus.$on('goToMessage', goToMessage)
  vi.mocked(getGroupInfoById).mockImplementation(async ({ success }) => {
    const group = { imGroupId: 'group_7_51' } as never
    success?.(group)
    return group
  })
  openNotification(message({ type_detail: 'group_admin_join', from_id: '51' }))
  await vi.waitFor(() => expect(goToMessage).toHaveBeenCalled())
  $eventbus.$off('goToMessage', goToMessage)
  expect(goToMessage).toHaveBeenCalledWith({ id: 'group_7_51', type: 'groupchat', stick: true })
  expect(cache.getGroupManager().get('group_7_51')).toBeDefined()
})

test.each([
  { type: 25, type_detail: 'schedule_update' },
  { appId: '25', typeDetail: 'schedule_update' },
])('opens the appointment of %j', async notice => {
  const open = vi.spyOn(pageActions, 'openSchedulePage').mockResolvedValue(undefined)
  openNotification(message({ ...notice, srcData: { sid: 's1', startTime: 5 } }))
  expect(open).toHaveBeenLastCalledWith({ type: 'detail', id: 's1', date: 5 })
})
