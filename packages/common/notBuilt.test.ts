/*
 * Checks when the user hears that something is not built: at an action without an owner and at an
 * event without a handler. `tellUserBy` sets one function for the whole module, so each test
 * installs its own mock.
 */
import { expect, it, vi } from 'vitest'
import { $eventbus } from './eventbus'
import { tellUserBy } from './notBuilt'
import { pageActions } from './pageActions'

it('tells the user and the caller what nobody has built yet, and else calls its owner', async () => {
  const tell = vi.fn()
  tellUserBy(tell)
  await expect(pageActions.openLink({ url: 'https://example.com' })).rejects.toThrow('notBuilt: openLink')
  expect(tell).toHaveBeenCalledTimes(1)

  // The owner comes as a loader whose promise gives the function, so the failing call has to
  // precede it.
  const openLink = vi.fn()
  pageActions.openLink.ownedBy(async () => openLink)
  await pageActions.openLink({ url: 'https://example.com' })
  expect(openLink).toHaveBeenCalledWith({ url: 'https://example.com' })
  expect(tell).toHaveBeenCalledTimes(1)
})

it('tells the user when nobody answers an event that asks for something', () => {
  const tell = vi.fn()
  tellUserBy(tell)
  // Neither event has a handler here, yet only the second reaches the user.
  $eventbus.$emit('changeLanguages')
  expect(tell).not.toHaveBeenCalled()
  $eventbus.$emit('openGroupAnnouncement')
  expect(tell).toHaveBeenCalledOnce()

  const open = vi.fn()
  $eventbus.$on('openGroupAnnouncement', open).$emit('openGroupAnnouncement').$off('openGroupAnnouncement')
  expect(open).toHaveBeenCalledOnce()
  expect(tell).toHaveBeenCalledOnce()
})
