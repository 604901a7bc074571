import { beforeEach, expect, it } from 'vitest'
import { nextTick } from 'vue'
import { fakeShell } from '#common/testing/fakeShell'
import { startSatellite } from './satellite'

let speak: (language: object) => Promise<void>

beforeEach(() => {
  const { korvane, renderer } = fakeShell({ 'store-get': () => ({ alias: 'en_US', 浏览器: 'Browser' }) })
  const heard: Record<string, (value: object) => void> = {}
  Object.assign(korvane, {
    context: { getContextData: async () => ({}) },
    dataSync: { receive: (channel: string, hear: (value: object) => void) => (heard[channel] = hear) },
  })
  Object.assign(globalThis, { korvane, renderer })
  speak = language => {
    heard['dataSync.languages']!(language)
    return nextTick()
  }
  document.title = '浏览器'
  document.body.innerHTML = '<div id="app"></div>'
})

it('calls its window in the language of the client, also after another one is chosen', async () => {
  await startSatellite({ render: () => null })
  expect(document.title).toBe('Browser')
  await speak({ alias: 'zh_TW', 浏览器: '瀏覽器' })
  expect(document.title).toBe('瀏覽器')
})

it('leaves the name to a page that gives itself one', async () => {
  await startSatellite({ setup: () => void (document.title = 'Run report'), render: () => null })
  await speak({ alias: 'zh_TW', 浏览器: '瀏覽器' })
  expect(document.title).toBe('Run report')
})
