/*
 * Sends the widget's `open_todo` message to its handler and checks what is launched and what is
 * reported as read. The cache is a stub that knows just the to-do 1.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { pageActions } from '#common/pageActions'
import { emptyStore, vuexBridge } from '#common/vuexBridge'
import { serviceApi } from '#http'
import { setCache } from '#im/cache/cache'
import { todoWidgeHandle } from './todoWidgeHandle'

const launched = vi.fn()
const read = vi.spyOn(serviceApi.todoCenter, 'sendTodoRead').mockResolvedValue()
// Clearing drops the recorded calls but leaves the mocked answer of `read` in place.
beforeEach(() => {
  vi.clearAllMocks()
  pageActions.launchApp.ownedBy(async () => launched)
  vuexBridge.connect({ ...emptyStore, userInfo: { member_id: '1', qz_id: 'q', tenant_id: 'own' } })
  const cached = { id: '1', webUrl: 'https://cached.example/', tenant_id: 'other' }
  setCache({
    getTodoManager: () => ({
      get: (id: string) => (id === '1' ? cached : undefined),
      newTodoMessage: (record: object) => record,
    }),
  } as never)
})

it.each([
  ['1', { id: '1' }, { url: 'https://cached.example/', tenantId: 'other', spaceId: 'q' }],
  [
    '2',
    { primaryId: '2', webUrl: 'app://x', businessData: { httpUrl: 'https://web.example/' }, spaceId: 's' },
    { url: 'https://web.example/', tenantId: 'own', spaceId: 's' },
  ],
  ['3', { id: '3' }, undefined],
])('reads and opens the to-do %s of the widget', async (id, data, opened) => {
  await todoWidgeHandle({ type: 'open_todo', data }, {} as never)
  await vi.waitFor(() => expect(launched.mock.calls).toMatchObject(opened ? [[opened]] : []))
  expect(read).toHaveBeenCalledExactlyOnceWith({ primaryId: id })
})
