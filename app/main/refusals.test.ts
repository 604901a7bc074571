import { expect, it, vi } from 'vitest'
import { HeadlessDesktop } from '#runtime/desktop/headless'
import type { Window } from '#runtime/types'
import { sayWhenClosed } from './refusals'

it('tells the window of a dialog that does not open, and nobody of one that was cancelled', async () => {
  const { dialogs } = new HeadlessDesktop('/tmp')
  const parent = {} as Window
  const tell = vi.fn()
  const missing = new Error('no zenity')
  const told = sayWhenClosed({ ...dialogs, save: () => Promise.reject(missing) }, tell)
  expect(await told.open({ parent })).toEqual([])
  expect(tell).not.toHaveBeenCalled()
  await expect(told.save({ parent })).rejects.toThrow(missing)
  expect(tell.mock.calls).toEqual([[missing, parent]])
})
