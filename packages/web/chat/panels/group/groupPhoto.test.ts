import { expect, it, vi } from 'vitest'
import { createTestCache } from '#im/cache/testing/testCache'
import { changePhoto } from './groupPhoto'

it('refuses what is too large or no photo, before anything is read', async () => {
  const group = createTestCache().cache.getGroupManager().updateCache({ id: 'group_7_51' })!
  const read = vi.fn()
  vi.stubGlobal('createImageBitmap', read)
  const large = new File([new Uint8Array(5_242_881)], 'a.png', { type: 'image/png' })
  for (const file of [large, new File(['x'], 'a.gif', { type: 'image/gif' })]) await changePhoto(group, file)
  expect(read).not.toHaveBeenCalled()
  await vi.waitFor(() => expect(document.body.textContent).toContain('上传失败，格式不正确'))
  vi.unstubAllGlobals()
})
