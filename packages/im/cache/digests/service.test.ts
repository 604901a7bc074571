import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { type Service, startService } from '#service'
import { createCacheMember } from '../testing/cacheMember'

let service: Service
beforeAll(async () => {
  service = await startService({ conversations: false })
})
afterAll(() => service.stop())

test('what was missed is listed at the sign-in, and stored in idle time', async () => {
  const { id: group } = service.control.createGroup({ name: '周会', owner: 1001, members: [2003] })
  for (const to of [1001, group]) {
    for (const content of ['一', '二', '三']) {
      service.control.message({ from: 2003, to, content, type: to === group ? 'groupchat' : 'chat' })
    }
  }
  const allDigestLoaded = vi.fn()
  const member = createCacheMember(service, 1001, { allDigestLoaded })
  await member.signIn()
  await vi.waitFor(() => expect(allDigestLoaded).toHaveBeenCalledOnce(), 10_000)
  const digests = member.cache.getDigestManager()
  for (const id of ['2003', group]) {
    const entry = digests.getConversation(id)!
    expect(entry).toMatchObject({ digest: '三', from: { id } })
    expect(entry.unreadNum).toBeGreaterThanOrEqual(3)
    await vi.waitFor(() => expect(member.messagesWith(id)).toHaveLength(entry.sessionVersion))
    expect(member.rows('SELECT value FROM cache WHERE keyword = ?', `${id}_1`)).toEqual([
      { value: String(entry.sessionVersion) },
    ])
  }

  const { target } = await new Promise<{ target?: object }>((success, error) =>
    digests.removeRecentDigest({ id: '2003', type: 'chat', success, error }),
  )
  expect([digests.get('2003'), target]).toEqual([undefined, digests.get(group)])
  member.leave()
})
