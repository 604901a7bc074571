import { mkdirSync, readdirSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { BrowserType } from '#constant/browserKinds'
import { defaultSettings } from '#constant/deploymentSettings'
import { registerDiagnostics } from '#main/browser/diagnostics'
import { registerDownloadedFiles } from '#main/browser/downloadedFiles'
import { registerUploads } from '#main/browser/uploads'
import { fakeShell } from '#main/testing/fakeShell'

let client: ReturnType<typeof fakeShell>
let ask: (channel: string, ...args: unknown[]) => Promise<unknown>
const settings = defaultSettings()

beforeEach(() => {
  client = fakeShell()
  const { shell } = client
  Object.assign(shell, { deployment: settings })
  Object.assign(shell.ctx, { logPath: join(client.profile, 'log'), pcStage: 'production' })
  mkdirSync(shell.runtime.desktop.application.folder('downloads'), { recursive: true })
  registerDownloadedFiles(shell)
  registerDiagnostics(shell)
  registerUploads(shell)
  const { page } = client.addWindow(BrowserType.TabBrowserWindow)
  ask = (channel, ...args) => client.ipc.invoke(page, channel, ...args)
})
afterEach(() => vi.restoreAllMocks())

it('finds downloaded files, and says of one that is gone that it is missing', async () => {
  const file = join(client.profile, "季度 '$(报告)'.pdf")
  writeFileSync(file, '')
  const open = vi.spyOn(client.shell.runtime.desktop.files, 'open').mockResolvedValue()
  expect(await ask('browser.checkDownloadFilesExist', ['', file, `${file}x`])).toEqual({
    '': false,
    [file]: true,
    [`${file}x`]: false,
  })
  expect(await ask('browser.openDownloadedFile', file)).toEqual({ ok: true })
  expect(open).toHaveBeenCalledExactlyOnceWith(file)
  expect(await ask('browser.openDownloadedFile', `${file}x`)).toEqual({ ok: false, missing: true })
  open.mockRejectedValue(new Error('no program'))
  expect(await ask('browser.openDownloadedFile', file)).toEqual({ ok: false, error: 'no program' })
})

it('lists every process, and ends none but those of pages and services', async () => {
  const main = client.addWindow(BrowserType.MessagerWindow).page
  const processes = [
    { pid: 990001, type: 'Browser', title: '', cpu: 1, memory: 1024, pages: [] },
    { pid: 990002, type: 'Tab', title: '首页', cpu: 2, memory: 2048, pages: [] },
    { pid: 990003, type: 'Tab', title: '星河知识库', cpu: 3, memory: 4096, pages: [] },
  ]
  Object.assign(client.shell.runtime, { processes: async () => processes })
  for (const { page } of client.windows) Object.assign(page, { processId: async () => 0 })
  client.addGuest(main)
  Object.assign(main, { processId: async () => 990002, title: '首页' })

  const rows = (await ask('browser.getAllProcessInfo')) as { pid: number }[]
  const rowOf = (pid: number) => rows.find(row => row.pid === pid)
  expect(rowOf(process.pid)).toMatchObject({ type: 'Browser', title: 'Main Process' })
  expect(rowOf(990001)).toMatchObject({ type: 'Browser', title: 'Main Process (browser)' })
  expect(rowOf(990002)).toMatchObject({ title: '主窗口 (首页)', webContentsId: main.id, cpu: 2 })
  expect(rowOf(990003)).toMatchObject({ title: '星河知识库', memory: { workingSetSize: 4 } })

  const kill = vi.spyOn(process, 'kill').mockReturnValue(true)
  for (const pid of [process.pid, 990001, 990003, 1]) await ask('browser.kill', pid)
  expect(kill.mock.calls).toEqual([[990003, 'SIGTERM']])
})

it('names snapshots by their page, inside the downloads folder', async () => {
  const { page } = client.windows[0]!
  const folder = client.shell.runtime.desktop.application.folder('downloads')
  const before = readdirSync(folder)
  const title = `../${'长'.repeat(40)}`
  await ask('browser.takeHeapSnapshot', { webContentsId: page.id, title, pid: 1 })
  const [file] = page.calls.find(({ name }) => name === 'heapSnapshot')!.args as [string]
  expect(file.slice(folder.length + 1)).toMatch(/^\.\.-长{27}-[\d -]+\.heapsnapshot$/)
  await ask('browser.takeHeapSnapshot', { pid: 1 })
  expect(readdirSync(folder)).toEqual(before)
})

it('sends the logs of the folder itself, and says when the service has not taken them', async () => {
  let status = 200
  const server = createServer((request, response) => {
    request.resume().on('end', () => response.writeHead(status).end('ok'))
  })
  await new Promise<void>(done => server.listen(0, '127.0.0.1', done))
  settings.stages.production.logUploadUrl = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`
  try {
    expect(await ask('browser.uploadLogs', 'proactively')).toBe(false)
    mkdirSync(join(client.profile, 'log/Global'), { recursive: true })
    writeFileSync(join(client.profile, 'log/Global/sdk.log'), 'line')
    writeFileSync(join(client.profile, 'log/main.log.2'), 'line')
    expect(await ask('browser.uploadLogs', 'proactively')).toBe(false)
    writeFileSync(join(client.profile, 'log/main.log.1'), 'line')
    expect(await ask('browser.uploadLogs', 'proactively')).toBe('ok')
    status = 500
    expect(await ask('browser.uploadLogs', 'proactively')).toBe(false)
  } finally {
    server.close()
  }
})
