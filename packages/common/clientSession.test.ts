import { expect, it } from 'vitest'
import { SavedUser } from './clientSession'
import { PageStorage, memoryStore } from './storage'

/**
 * Base64 hides the token from a plain text search, and unseal answers '' for a text without the
 * prefix.
 */
const seal = async (text: string) => `sealed:${Buffer.from(text).toString('base64')}`
const unseal = async (text: string) =>
  text.startsWith('sealed:') ? Buffer.from(text.slice(7), 'base64').toString() : ''

function page(disk = memoryStore(), server = 'im.example') {
  const parts = { storage: new PageStorage(disk), seal, unseal, server: () => server }
  return { disk, user: new SavedUser(parts) }
}

it('brings the saved user back after a restart, with no token readable on the disk', async () => {
  const { disk, user } = page()
  await user.set({ member_id: '1001', token: 'secret' })
  expect(disk.getItem('ZEQ_USER_INFO')).not.toContain('secret')

  const next = page(disk)
  await next.user.restore()
  expect(next.user.get()).toEqual({ member_id: '1001', token: 'secret' })
})

it('gives no token to another server, and still has it for its own', async () => {
  const { disk, user } = page()
  await user.set({ member_id: '1001', mobile: '138', token: 'secret', sign: 'secret' })
  const elsewhere = page(disk, 'other.example')
  await elsewhere.user.restore()
  expect(elsewhere.user.get()).toMatchObject({ mobile: '138', token: '', sign: '' })
  // Emptying the tokens touched only the memory of the other page; the record on the disk still
  // names im.example.
  const back = page(disk)
  await back.user.restore()
  expect(back.user.get()?.token).toBe('secret')
})

it('reads an unsealed record of an earlier version and seals it', async () => {
  const { disk, user } = page()
  // This comes back as an object, not a string, which is how restore tells it from a sealed
  // record.
  disk.setItem('ZEQ_USER_INFO', '{"member_id":"1001","token":"secret"}')
  await user.restore()
  expect(user.get()?.token).toBe('secret')
  expect(disk.getItem('ZEQ_USER_INFO')).toMatch(/sealed/)
})

it('never brings an old token back, though the page reloads at once', async () => {
  const { disk, user } = page()
  await user.set({ member_id: '1001', token: 'secret' })
  const writes = [user.set({ member_id: '1001', token: '' }), user.set({ member_id: '1001', name: '张三' })]
  // Neither write is awaited yet: set has removed the old record before its first await, so the
  // reload finds nothing.
  const reloaded = page(disk)
  await reloaded.user.restore()
  expect(reloaded.user.get()?.token).toBeUndefined()

  await Promise.all(writes)
  await reloaded.user.restore()
  expect(reloaded.user.get()).toEqual({ member_id: '1001', name: '张三' })
})

it('still knows its user when the client ends while a renewed token is being stored', async () => {
  const { disk, user } = page()
  await user.set({ member_id: '1001', token: 'old' })
  const write = user.set({ member_id: '1001', token: 'renewed' })
  // The disk is read while sealing is still pending, so awaiting the write first would miss the
  // case.
  const restarted = page(disk)
  await restarted.user.restore()
  expect(restarted.user.get()?.token).toBe('old')
  await write
})
