/*
 * Runs the online editing and sharing calls against a local service, with a clock that jumps ahead
 * by the delay instead of waiting. The order of steps matters: the set of known share domains
 * lives as long as the module, so the unknown domain is tried before `getShareInfo` adds one.
 */
import { expect, test, vi } from 'vitest'
import type { Clock } from '#common/clock'
import { isError } from '../serviceError'
import { startService } from '../testing/registryTable'
import { getFileDetailUrl, getOnlineEditUrl, getShareInfo } from './cloudFiles'

const file = { accessToken: 't', fid: 'f', qz_id: '77', entityType: 1, imFileType: 2 }

test('a busy editing service is asked again where it says, for ten seconds', async () => {
  const service = await startService()
  let now = 0
  const clock: Clock = {
    now: () => now,
    after(delay, run) {
      now += delay
      queueMicrotask(run)
      return () => {}
    },
  }
  const busy = { code: 1, message: 'wait', data: { statusUrl: '/sorrel-ec-file/state', waitTime: 3000 } }
  const ready = { code: 0, data: { fileAcl: { edit: true } } }
  const error = vi.fn()
  service.answerWith(({ path }) => ({ body: path.endsWith('/state') ? ready : busy }))
  expect(await getOnlineEditUrl({ ...file, error }, clock)).toMatchObject({
    fileAcl: { edit: true },
    url: `${service.url}/other/sorrel-ec-file/zul-wh/file/index.html#/fileEdit/p/f&IM=2`,
  })
  // One pause of 3000 was enough, and a busy reply on the way is not told as an error.
  expect([now, error.mock.calls.length]).toEqual([3000, 0])

  // Asked at 3000, 6000, 9000 and 12000, the service stays busy; the last 1000 are waited out and
  // the timeout comes at 13000.
  service.say(busy)
  expect(isError(await getOnlineEditUrl({ ...file, error }, clock))).toBe(true)
  expect(error).toHaveBeenCalledWith(expect.objectContaining({ message: 'timeout' }))

  // anybody can write an address into a message
  const forged = { ...file, shareDomainUrl: 'https://evil.example/' }
  expect(getFileDetailUrl(forged)).not.toContain('evil.example')
  service.say({ code: 0, data: { domainUrl: 'https://a.example/' } })
  await getShareInfo({ shareCode: 's' })
  const shared = { ...file, shareDomainUrl: 'https://a.example/' }
  service.say(ready)
  expect(await getOnlineEditUrl(shared, clock)).toMatchObject({
    url: 'https://a.example/sorrel-ec-file/zul-wh/file/index.html#/fileEdit/p/f',
  })
  // The detail page keeps `IM` for a shared file, though the edit page leaves it out.
  expect(getFileDetailUrl(shared)).toMatch(/^https:\/\/a\.example\/.*&IM=2$/)
  expect(getFileDetailUrl({ ...file, entityType: 2 })).toContain(`${service.url}/sorrel-ec-file/`)
  await service.stop()
})
