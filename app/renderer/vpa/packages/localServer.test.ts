import { beforeEach, expect, it, vi } from 'vitest'
import { enterEnvironment } from '../environment'
import { preferences } from '../util/values'
import { checkPackage } from './check'
import { fetchPackage } from './files'
import { leaveLocalServer } from './localServer'

const host = 'https://firm.example'
const own = 'http://127.0.0.1:8123'
const downloadFile = vi.fn(async () => {})

beforeEach(() => {
  sessionStorage.clear()
  const fs = { downloadFile, existsSync: async () => false, remove: async () => {} }
  vi.stubGlobal('korvane', { fs, extractZip: async () => {} })
})

/** Who is asked for a card, with which token, and whether one from the developer's machine is taken. */
async function look(useLocalServer?: string) {
  enterEnvironment({ host, vltAccessToken: 'SECRET', cache: '/cache', useLocalServer })
  const asked = vi.spyOn(globalThis, 'fetch').mockResolvedValue(Response.json({ status: false }))
  await checkPackage(1, 'c1')
  const [url, options] = asked.mock.lastCall!
  const token = new Headers(options?.headers).get('vlt_access_token')
  const isTaken = await fetchPackage(`${own}/c1.zip`, 'c1', '1').then(
    () => true,
    () => false,
  )
  return [new URL(url as string).origin, token, isTaken]
}

it('takes code from a developer’s own machine in his run alone', async () => {
  expect(await look(own)).toEqual([own, null, true])
  leaveLocalServer()
  expect(await look(own)).toEqual([host, 'SECRET', false])

  sessionStorage.clear()
  preferences.set('useLocalServer', own)
  for (const server of [undefined, 'http://10.0.0.8:8123', 'http://127.0.0.1.firm.example', 'file:///tmp']) {
    expect(await look(server)).toEqual([host, 'SECRET', false])
  }
})
