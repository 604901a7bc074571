import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { type Service, startService } from '#service'
import { createCacheMember } from '../testing/cacheMember'

let service: Service
beforeAll(async () => {
  service = await startService()
})
afterAll(() => service.stop())

test('a conversation stays muted and on top at the next sign-in', async () => {
  const signIn = async () => {
    const onProfileLoaded = vi.fn()
    const member = createCacheMember(service, 1001, { onProfileLoaded })
    await member.signIn()
    await vi.waitFor(() => expect(onProfileLoaded).toHaveBeenCalled())
    return member
  }
  const settings = ({ cache }: Awaited<ReturnType<typeof signIn>>) => {
    const { mute, stick } = cache.getRosterManager().updateCache({ id: '1002' })!
    return { mute, stick }
  }

  const first = await signIn()
  const before = settings(first)
  for (const name of ['mute', 'stick'] as const) {
    const request = { to: '1002', type: 'chat' as const }
    await new Promise((success, error) =>
      first.cache.getProfileManager()[name]({ ...request, success, error }),
    )
  }
  first.leave()
  const second = await signIn()
  expect([before, settings(second)]).toEqual([
    { mute: false, stick: false },
    { mute: true, stick: true },
  ])
  second.leave()
})
