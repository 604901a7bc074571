import { afterEach, expect, it, vi } from 'vitest'
import { launchApp } from './appLauncher'

afterEach(() => void vi.useRealTimers())

it('opens the app that is here when the service does not say in time whether there is a newer one', async () => {
  const known = { path: '/cache/1', zipPath: 'pages', ct: '1' }
  localStorage.setItem('app-launcher__app-rid_copilot', JSON.stringify({ value: known }))
  vi.stubGlobal('korvane', { fs: { existsSync: async () => true } })
  vi.stubGlobal('fetch', () => new Promise(() => {}))
  vi.useFakeTimers()
  const opened = launchApp('copilot')
  await vi.advanceTimersByTimeAsync(3000)
  expect(await opened).toMatch(/\/cache\/1\/pages\/index\.html$/)
})
