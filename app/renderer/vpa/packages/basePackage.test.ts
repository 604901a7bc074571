import { expect, it, vi } from 'vitest'
import { enterEnvironment } from '../environment'
import { addressOf, newerPages } from './basePackage'

it('removes earlier pages only when they are no longer shown', async () => {
  const host = 'https://firm.example'
  const remove = vi.fn(async (_folder: string) => {})
  const fs = {
    remove,
    downloadFile: async () => {},
    existsSync: async (path: string) => path.endsWith('html'),
  }
  vi.stubGlobal('korvane', { fs, extractZip: async () => {} })
  enterEnvironment({ host, cache: '/cache' })

  /** Looks for newer pages, and shows what is found at once or not yet. */
  async function look(version: string, isShown: boolean) {
    const result = { sourse: `${host}/pages.zip`, version }
    vi.spyOn(globalThis, 'fetch').mockResolvedValue(Response.json({ status: true, result }))
    const pages = await (await newerPages())?.()
    if (pages && isShown) history.replaceState(null, '', addressOf(pages))
    return remove.mock.calls.flat().filter(path => !path.endsWith('.zip'))
  }
  await look('1', true)
  await look('2', false)
  expect(await look('3', false)).toEqual([])
  await look('4', true)
  expect(await look('4', true)).toEqual(
    ['2', '1', '3'].map(each => `/cache/serverAPI/unZip/pemmoLight/vpah5/${each}`),
  )
})
