/*
 * Tests the command line service from end to end: real sockets in a temporary folder, a real
 * `createCli`, and a fake shell whose main page answers as each test says. `newClient` makes such
 * a client and `ask` plays the tool that writes to the socket. A page receives commands only after
 * `listen`, and nothing answers at the socket before `startCli`, so the order of these two decides
 * whether a command is handed over at once or kept.
 */
import { once } from 'node:events'
import { chownSync, mkdtempSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { connect, createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { BrowserType } from '#constant/browserKinds'
import { buildCliHelpText, CLI_COMMAND_CATALOG } from '#main/commands/catalogue'
import { CLI_COMMAND_KEY, createCli } from '#main/commands/cli'
import { socketPlace } from '#main/commands/socketPlace'
import { fakeShell } from '#main/testing/fakeShell'

let path: string
/**
 * Clients made by a test, kept so that they can be shut down after it even if it fails.
 */
const clients: ReturnType<typeof createCli>[] = []

/** A client whose main page answers commands as the test says. */
function newClient(answer: (payload: Record<string, unknown>) => object | undefined = () => ({})) {
  const played = fakeShell()
  const main = played.addWindow(BrowserType.MessagerWindow)
  const got: Record<string, unknown>[] = []
  const cli = createCli(played.shell, socketPlace(path))
  main.page.send = (_channel: string, message: unknown) => {
    const { action, data: event } = message as { action: string; data: { data: Record<string, unknown> } }
    // Other messages pass through `send` as well; only those with `emit` carry a command.
    if (action !== 'emit') return
    const { data } = event
    got.push(data)
    const result = answer(data)
    // When `answer` gives undefined the request stays open, like one to a page that never replies.
    if (result) cli.resolveCliCommandResult({ requestId: String(data.requestId), ...result })
  }
  clients.push(cli)
  return {
    ...played,
    cli,
    got,
    listen: () =>
      played.ipc.send(main.page, 'asynchronous-message', {
        action: 'event-subscribe',
        data: { event: 'cli-command' },
        id: '1',
      }),
  }
}

/** What a tool gets for the pieces that it writes. */
const ask = (...pieces: (string | Buffer | object)[]) =>
  new Promise<string>((done, failed) => {
    const socket = connect(path)
    let text = ''
    socket.on('data', part => (text += String(part)))
    socket.on('error', failed)
    socket.on('close', () => done(text))
    for (const piece of pieces) {
      // Strings and buffers go out untouched, so that a test can send broken or cut lines; other
      // objects become one line of JSON.
      const isPlain = typeof piece === 'string' || Buffer.isBuffer(piece)
      socket.write(isPlain ? piece : `${JSON.stringify(piece)}\n`)
    }
  })
const answerTo = async (...pieces: Parameters<typeof ask>) => JSON.parse(await ask(...pieces)) as object

// A new folder for each test keeps sockets apart. The socket's file itself does not exist yet.
beforeEach(() => (path = join(mkdtempSync(join(tmpdir(), 'cli-')), 'cli.sock')))
afterEach(async () => {
  // Real timers come back before the shutdown, as a test may have left faked ones behind.
  vi.useRealTimers()
  await Promise.all(clients.splice(0).map(cli => cli.shutdownCli()))
})

it('hands the first line to the main page, and its answer back', async () => {
  const { cli, listen, got, log } = newClient(({ command }) =>
    command === 'end-meeting' ? { ok: false, code: 'NO' } : { meetingCode: '1' },
  )
  await listen()
  expect(await cli.startCli()).toEqual({ ok: true, started: true })
  expect(await cli.startCli()).toMatchObject({ reason: 'already-started' })
  // Only the user who runs the client may read or write the socket.
  expect(statSync(path).mode & 0o777).toBe(0o600)

  // `time` and `event` are fields that a tool must not set: the first is replaced and the second
  // dropped. The link holds a word that the log must not show.
  const join_ = { command: 'join-meeting', requestId: 'r1', time: 5, event: 'x', joinUrl: '会议SECRET' }
  // The second line must be ignored, since a connection carries one request.
  const bytes = Buffer.from(`${JSON.stringify(join_)}\n${JSON.stringify({ command: 'stop-cast' })}\n`)
  // The character takes three bytes in UTF-8, so a cut after its first byte checks that text split
  // between two writes is still decoded whole.
  const cut = bytes.indexOf('会') + 1
  expect(await answerTo(bytes.subarray(0, cut), bytes.subarray(cut))).toEqual({
    ok: true,
    requestId: 'r1',
    meetingCode: '1',
  })
  expect(got).toEqual([
    { command: 'join-meeting', requestId: 'r1', joinUrl: '会议SECRET', time: expect.any(Number) },
  ])
  expect(got[0]!.time).toBeGreaterThan(5)
  expect(JSON.stringify(log)).not.toContain('SECRET')
  expect(await answerTo({ command: 'end-meeting' })).toMatchObject({
    ok: false,
    code: 'NO',
    requestId: expect.stringMatching(/^cli-\d+-/),
  })
})

it('says what is wrong with a request, and answers help itself', async () => {
  const { cli, listen, got } = newClient()
  await listen()
  await cli.startCli()
  // An empty line is read as `{}` and fails for want of a command, whereas `abc` already fails as
  // JSON. `toString` checks that inherited names are not taken for commands.
  const codes = await Promise.all(['\n', 'abc\n', '5\n', { command: 'toString' }].map(line => answerTo(line)))
  const invalid = { ok: false, code: 'CLI_INVALID_PAYLOAD' }
  expect(codes).toMatchObject([invalid, { ok: false, code: 'CLI_SERVER_ERROR' }, invalid, invalid])
  // One character beyond the limit of 1,048,576, with no line end, so only the length can stop the
  // reading.
  expect(await answerTo('x'.repeat(1024 * 1024 + 1))).toMatchObject({ code: 'CLI_SERVER_ERROR' })

  const overview = (await answerTo({ command: 'help' })) as { text: string; commands: object[] }
  expect(overview.commands).toHaveLength(CLI_COMMAND_CATALOG.length)
  const detail = { command: 'help', rawArgv: ['help', '--command=start-cast'] }
  expect(await answerTo(detail)).toMatchObject({
    text: 'start-cast — 开始投屏。\n\n参数：\n  --code            (必填) 投屏码。\n\n示例：\n  start-cast --code="6887"',
  })
  expect(buildCliHelpText('no')).toContain('未找到命令：no')
  expect(got).toEqual([])
})

it('refuses a second request with an id that waits, and never runs it', async () => {
  const { cli, listen, got } = newClient(() => undefined)
  await listen()
  await cli.startCli()
  const first = answerTo({ command: 'stop-cast', requestId: 'same' })
  // The first request must have reached the page before the second is sent, or either of them
  // could be the one refused.
  await vi.waitFor(() => expect(got).toHaveLength(1))
  expect(await answerTo({ command: 'create-meeting', requestId: 'same' })).toMatchObject({
    code: 'CLI_DUPLICATE_REQUEST',
  })
  // Shutting down settles the request that waits, and its open connection still delivers the
  // answer.
  await cli.shutdownCli()
  expect(await first).toMatchObject({ ok: false, code: 'CLI_APP_SHUTDOWN', requestId: 'same' })
  expect(got).toHaveLength(1)
})

it('keeps a command for a main page that is on its way, but not beyond its time', async () => {
  const { cli, listen, got, shell } = newClient()
  // The page has not subscribed yet, so the command that follows goes to the store. The second
  // `startCli` hands it over.
  await cli.startCli()
  const early = answerTo({ command: 'create-meeting' })
  await vi.waitFor(() => expect(shell.mainStore.get(CLI_COMMAND_KEY)).toHaveLength(1))
  await listen()
  await cli.startCli()
  expect(await early).toMatchObject({ ok: true })

  const late = newClient()
  // Frees the socket's path for the late client, which uses the same one.
  await cli.shutdownCli()
  await late.cli.startCli()
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const lost = answerTo({ command: 'capture-screen' })
  const waiting = () => late.shell.mainStore.get(CLI_COMMAND_KEY)
  await vi.waitFor(() => expect(waiting()).toHaveLength(1))
  // Exactly the limit for `capture-screen`; a command without a file would have run out after
  // 60,000.
  await vi.advanceTimersByTimeAsync(120_000)
  expect(await lost).toMatchObject({ code: 'CLI_RESULT_TIMEOUT' })
  // The command must leave the store with its time, or a page that subscribes later would still
  // run it.
  expect(waiting()).toBeUndefined()
  expect([got.length, late.got.length]).toEqual([1, 0])
})

it('leaves the place to the client that has it, and takes over when that has gone', async () => {
  const [first, second] = [newClient(() => ({ by: 1 })), newClient(() => ({ by: 2 }))]
  await first.listen()
  await second.listen()
  // An ordinary file at the path must not keep the first client from starting.
  writeFileSync(path, 'left behind by a crash')
  await first.cli.startCli()
  expect(await second.cli.startCli()).toMatchObject({ skipped: true, reason: 'other-client' })
  // The second client never got the place, so its shutdown must leave the first one's socket
  // alone.
  await second.cli.shutdownCli()
  expect(await answerTo({ command: 'stop-cast' })).toMatchObject({ by: 1 })
  await first.cli.shutdownCli()
  expect(() => readFileSync(path)).toThrow('ENOENT')
  expect(await second.cli.startCli()).toMatchObject({ started: true })
  expect(await answerTo({ command: 'stop-cast' })).toMatchObject({ by: 2 })
})

// Giving a file to another user takes root's rights, so the test is skipped for everybody else.
it.skipIf(process.getuid?.() !== 0)('takes the place from another user who listens there', async () => {
  const stranger = createServer(socket => socket.end('{"by":"stranger"}\n')).listen(path)
  await once(stranger, 'listening')
  chownSync(path, 4321, 4321)
  const { cli, listen } = newClient(() => ({ by: 1 }))
  await listen()
  expect(await cli.startCli()).toMatchObject({ started: true })
  expect(await answerTo({ command: 'stop-cast' })).toMatchObject({ by: 1 })
  stranger.close()
})

it('opens nothing on stages for tests', async () => {
  const { cli, shell } = newClient()
  // The stage is read when `startCli` runs, so it can still be changed after the client was made.
  Object.assign(shell.ctx, { pcStage: 'pre' })
  expect(await cli.startCli()).toEqual({ ok: false, skipped: true, reason: 'alpha' })
  await expect(ask('\n')).rejects.toThrow('ENOENT')
})
