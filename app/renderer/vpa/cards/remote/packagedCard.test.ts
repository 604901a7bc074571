/*
 * Checks how packaged cards are fetched, reused and replaced, without a network or a disk. Fetch
 * answers with whatever `answer` holds at that moment, the file functions work on a set of paths,
 * and the factories of both versions are already in the shared import map, so no script is loaded.
 * draw() returns the name of the component, which tells the version.
 */
import { mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it, vi } from 'vitest'
import { resetInitParam } from '../../container/initParam'
import { enterEnvironment } from '../../environment'
import { __shared, resetShared } from '../../shared'
import { packagedCard } from './packagedCard'

const host = 'https://firm.example'
const home = '/cache/serverAPI/unZip/pemmoLight/7'
const props = { id: 'a', data: {}, record: {} }
const files = new Set<string>()
const download = vi.fn(async (_order: object) => {})
let answer: () => Promise<Response>

const offer = (version: string) => async () =>
  Response.json({ status: true, result: { sourse: `${host}/7.zip`, version } })

beforeEach(() => {
  vi.useFakeTimers()
  localStorage.clear()
  files.clear()
  download.mockClear()
  enterEnvironment({ host, cache: '/cache', language: 'zh_CN' })
  setActivePinia(createPinia())
  resetInitParam()
  resetShared()
  // The keys must equal the folders that packagedCard computes, trailing slash included, or it
  // would try to import real code.
  for (const version of [1, 2])
    __shared.SystemImportMap[`${home}/${version}/`] = () => ({
      name: `v${version}`,
      render: () => `v${version}`,
    })
  vi.stubGlobal('fetch', () => answer())
  vi.stubGlobal('korvane', {
    fs: {
      existsSync: async (path: string) => files.has(path),
      downloadFile: download,
      remove: async () => {},
    },
    logger: async () => {},
    // Unpacking just records the folder, with the slash under which existsSync is later asked for
    // it.
    extractZip: async (_archive: string, { dir }: { dir: string }) => void files.add(`${dir}/`),
  })
})

async function draw() {
  const drawn = packagedCard('7', props, async () => undefined)
  // The timers are fake, so time has to be moved on before the result is awaited; otherwise a
  // service that stays silent would hold the test up.
  await vi.advanceTimersByTimeAsync(3000)
  return (await drawn)?.component.name
}

it('loads a version once, also for two cards that appear together, and another one when it is offered', async () => {
  answer = offer('1')
  expect(await Promise.all([draw(), draw()])).toEqual(['v1', 'v1'])
  expect(await draw()).toBe('v1')
  expect(download).toHaveBeenCalledOnce()
  answer = offer('2')
  expect(await draw()).toBe('v2')
  // The stored version still matches, but its folder is gone, so it has to be downloaded again:
  // the third download after one for each version.
  files.clear()
  expect(await draw()).toBe('v2')
  expect(download).toHaveBeenCalledTimes(3)
})

it.each([
  ['fails', () => Promise.reject(new Error('offline'))],
  ['is slow', () => new Promise<Response>(() => {})],
])('draws the card that is here when the service %s', async (_case, broken) => {
  answer = offer('1')
  await draw()
  answer = broken
  expect(await draw()).toBe('v1')
})

it('keeps what a missing card says, and offers another try', async () => {
  answer = () => Promise.reject(new Error('offline'))
  const missing = await packagedCard(
    '7',
    { ...props, data: { text: '今天还有三班车' } },
    async () => undefined,
  )
  const page = mount(missing!.component, { props: missing!.props })
  expect(page.text()).toMatch(/今天还有三班车.*加载失败/s)
  // The retry runs the whole search again, and this time the service has an offer.
  answer = offer('1')
  await page.get('button').trigger('click')
  await vi.waitFor(() => expect(page.text()).toBe('v1'))
})
