import { afterAll, beforeAll, expect, it } from 'vitest'
import { notBuilt } from '#constant/notBuilt'
import { shellActions } from '#main/actions/index'
import { fakeShell } from '#main/testing/fakeShell'
import { startClient } from './client'

/** What an action needs to have something to do. Everything else is called without data. */
const data: Record<string, unknown> = {
  'win-setBounds': { options: { width: 900 } },
  'win-setMinimumSize': { width: 300, height: 200 },
  'win-setProgressBar': { progress: 0.5 },
  'app-getPath': { name: 'userData' },
  'get-url': { entryName: 'index.html' },
  'get-resource-path': 'plugins',
  'store-get': { key: 'a' },
  'store-set': { key: 'a', value: 1 },
  'store-remove': { key: 'a' },
  'get-file-cache': { key: 'a' },
  'set-file-cache': { key: 'a', value: 1 },
  'update-dot-env': [],
  'seal-text': { text: 'secret' },
  'set-cookie': { cookies: [] },
  'emit-main': { event: 'app-before-quit' },
  'emit-sub': { event: 'win-close' },
  'emit-cast': { event: 'win-stopAndDestroy' },
  'web-download': { downloadPath: 'https://127.0.0.1:9/' },
  'dataSync.languages': { 取消: 'Cancel' },
}
/** These end the client or its window. */
const endings = ['win-close-all', 'win-close', 'app-quit', 'app-quitAndRelaunch']

let client: Awaited<ReturnType<typeof startClient>>
beforeAll(async () => {
  client = await startClient()
})
afterAll(() => client.stop())

it('answers every action, and refuses by name what is not built yet', async () => {
  const actions = Object.keys(shellActions(fakeShell().shell)).filter(name => !endings.includes(name))
  const page = await client.page('index.html')
  const answers = await page.evaluate(
    async requests => {
      const found: string[] = []
      for (const [action, content] of requests) {
        await new Promise<void>(done =>
          renderer.cmdAsync(action as 'store-get', content as { key: string }, ({ code, error }) => {
            found.push(`${action}: ${code} ${error ?? ''}`.trim())
            done()
          }),
        )
      }
      return found
    },
    [...actions, ...notBuilt].map(action => [action, data[action] ?? {}] as const),
  )
  expect(answers).toEqual([
    ...actions.map(action => `${action}: 0`),
    ...[...notBuilt].map(name => `${name}: 10001 notBuilt: ${name}`),
  ])
})
