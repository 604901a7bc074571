import { beforeEach, expect, it, vi } from 'vitest'
import { deploymentSettings } from '#common/deployment'
import type { HostedPage } from '#common/hostedPages'
import { pageActions } from '#common/pageActions'
import { runHostCommand } from './hostCommands'

const read = vi.fn((_action: string, { path }: { path: string }) =>
  path === '/there' ? { result: 'content' } : { error: `ENOENT: ${path}` },
)

beforeEach(() => {
  // The mock is shared by all cases, so its calls are cleared for the counts to hold.
  read.mockClear()
  deploymentSettings.trustedOrigins = ['https://work.apps.example']
  Object.assign(globalThis, { renderer: { cmdAsync: read } })
})

async function ask(address: string, command: object) {
  const answers: unknown[] = []
  const page = {
    address: () => address,
    callbackValue: (id: string, answer: object) => answers.push([id, answer]),
    webPartition: 'persist:webview',
    userAgent: '',
  } as unknown as HostedPage
  await runHostCommand({ messageId: 'm1', ...command }, page)
  return answers
}

it.each([
  ['https://work.apps.example/a', { path: '/there' }, { result: 'content' }],
  ['https://work.apps.example/a', { path: '/gone' }, { error: 'ENOENT: /gone' }],
  ['http://0af3.localhost:9/index.html', { path: '/there' }, { result: 'content' }],
  [
    'https://evil.test/?a=apps.example',
    { path: '/there' },
    { error: expect.stringContaining('fs-readFileSync') },
  ],
])('lets the page at %s read the file %j: %j', async (address, command, answer) => {
  expect(await ask(address, { module: 'fs-readFileSync', ...command })).toEqual([
    ['m1', expect.objectContaining(answer)],
  ])
  // The count shows that a refused page is turned away before the shell is asked, not merely
  // denied the result.
  expect(read).toHaveBeenCalledTimes(address.includes('evil') ? 0 : 1)
})

it('answers each command once, with the text of an error, and those that nobody knows', async () => {
  pageActions.selectMembersForWeb.ownedBy(async () => async () => {
    throw new Error('busy')
  })
  expect(await ask('https://evil.test/', { module: 'select-member', data: {} })).toEqual([
    ['m1', { error: 'busy' }],
  ])
  // Every object inherits `constructor`, so a plain lookup in the command table would find a
  // function here.
  expect(await ask('https://evil.test/', { module: 'constructor' })).toEqual([
    ['m1', { error: '未知的命令: constructor' }],
  ])
})

it('opens a dialog that a foreign page wants with a way out of it', async () => {
  const open = vi.fn(() => ({ close() {} }))
  pageActions.openWebDialog.ownedBy(async () => open)
  const data = { url: 'https://work.apps.example/a', showHeader: false, maskClose: false }
  await ask('https://evil.test/', { module: 'open-webview-dialog', data })
  await ask('https://work.apps.example/', { module: 'open-webview-dialog', data })
  // The command does not wait for the dialog, so both calls may come after `ask` has returned.
  await vi.waitFor(() => expect(open).toHaveBeenCalledTimes(2))
  expect(open.mock.calls).toMatchObject([[{ showHeader: true, maskClose: true }], [data]])
})
