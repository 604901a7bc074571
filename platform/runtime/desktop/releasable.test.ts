/*
 * Plays a system that registers keys a moment late, so that giving up and letting go come before
 * it holds them.
 */
import { expect, it } from 'vitest'
import { releasable } from './releasable'

it('holds no keys that were given up, or let go of, before the system had them', async () => {
  const held = new Set<string>()
  const shortcuts = releasable({
    async register(keys) {
      await Promise.resolve()
      return Boolean(held.add(keys))
    },
    unregister: keys => void held.delete(keys),
    isRegistered: keys => held.has(keys),
  })
  const [first, second] = ['Ctrl+Alt+A', 'Ctrl+Alt+S'].map(keys => shortcuts.register(keys, () => {}))
  shortcuts.unregister('Ctrl+Alt+A')
  await first
  shortcuts.release()
  await second
  expect([...held]).toEqual([])
  // Ctrl+Alt+A was given up for good, so only the other keys return.
  await shortcuts.takeBack()
  expect([...held]).toEqual(['Ctrl+Alt+S'])
})
