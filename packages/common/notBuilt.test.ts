import { expect, it, vi } from 'vitest'
import { tellUserBy } from './notBuilt'
import { pageActions } from './pageActions'

it('tells the user and the caller what nobody has built yet, and else calls its owner', async () => {
  const tell = vi.fn()
  tellUserBy(tell)
  await expect(pageActions.openLink({ url: 'https://example.com' })).rejects.toThrow('notBuilt: openLink')
  expect(tell).toHaveBeenCalledTimes(1)

  const openLink = vi.fn()
  pageActions.openLink.ownedBy(async () => openLink)
  await pageActions.openLink({ url: 'https://example.com' })
  expect(openLink).toHaveBeenCalledWith({ url: 'https://example.com' })
  expect(tell).toHaveBeenCalledTimes(1)
})
