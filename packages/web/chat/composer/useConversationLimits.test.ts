/*
 * Checks that a failed request for the file size limit is repeated with the next conversation, and
 * a successful one is not.
 */
import { flushPromises } from '@vue/test-utils'
import { effectScope, nextTick, ref } from 'vue'
import { expect, it, vi } from 'vitest'
import { ServiceError } from '#http'
import { getFileSizeLimit } from '#http/callbacks/index'
import { uploadLimits } from './files/uploadLimits'
import { useConversationLimits } from './useConversationLimits'

vi.mock(import('#http/callbacks/index'), async original => ({
  ...(await original()),
  getFileSizeLimit: vi.fn(),
}))
vi.mock('#web/shared/followedMembers', () => ({ refreshFollowedMembers: async () => {} }))

it('asks again for the largest size of a file until the service has told it once', async () => {
  // Idle work runs at once, so flushing promises is enough to finish an update.
  vi.stubGlobal('requestIdleCallback', (run: () => void) => run())
  vi.stubGlobal('cancelIdleCallback', () => {})
  vi.mocked(getFileSizeLimit)
    .mockResolvedValueOnce(new ServiceError({ code: 'ERR_NETWORK', message: '网络异常' }))
    .mockResolvedValue({ maxSize: 5 })
  const id = ref('1')
  const scope = effectScope()
  scope.run(() => useConversationLimits(() => ({ id: id.value, type: 'chat', entity: undefined })))
  const sizes: unknown[] = []
  // Conversation 1 meets the error and shows the default, 2 asks again and gets 5, and 3 takes 5
  // from the kept answers. That makes two calls.
  for (const next of ['2', '3', '4']) {
    await flushPromises()
    sizes.push(uploadLimits.fileMaxSizeLimit)
    id.value = next
    await nextTick()
  }
  scope.stop()
  expect([sizes, vi.mocked(getFileSizeLimit).mock.calls.length]).toEqual([[300 * 1024 * 1024, 5, 5], 2])
})
