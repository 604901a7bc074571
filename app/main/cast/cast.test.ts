import { createSocket } from 'node:dgram'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { expect, it, onTestFinished, vi } from 'vitest'
import { BJCastModule } from './BJCastModule'
import { probeReceiver } from './receiverProbe'

type Tell = (code: number) => void
const target = { ip: '127.0.0.1', port: '', pin: '' }
const silent = { debug() {}, info() {}, warn() {}, error() {}, fatal() {} }

function setUp({ platform = 'linux' as NodeJS.Platform, plugin = {} as object, isMissing = false } = {}) {
  const events: object[] = []
  const sessions: { ft: number; maxResolution: number; ended: Tell; started: Tell }[] = []
  const calls: string[] = []
  const probe = vi.fn<typeof probeReceiver>(async () => undefined)
  const offered = {
    stopBJCastSession: () => void calls.push('stop'),
    startBJCastSession: (...given: unknown[]) => {
      const [, , , ft, maxResolution, , , ended, started] = given as [
        ...[string, number, string, number, number, string, string],
        ...[Tell, Tell],
      ]
      sessions.push({ ft, maxResolution, ended, started })
    },
    ...plugin,
  }
  const cast = new BJCastModule({
    platform,
    file: 'plugin',
    logFolder: '/log',
    logger: silent,
    load: async () => (isMissing ? Promise.reject(new Error('no such file')) : offered),
    castCallback: event => void events.push(event),
    probe,
  })
  return { cast, events, sessions, calls, probe }
}

it('shows each receiver what it can take, and a silent one what the last one could', async () => {
  const { cast, events, sessions, probe } = setUp()
  await cast.start(target)
  expect(sessions[0]).toMatchObject({ ft: 0, maxResolution: 0 })

  cast.stop()
  probe.mockResolvedValueOnce({ ft: 3, maxResolution: 4 })
  await cast.start(target)
  cast.stop()
  probe.mockResolvedValueOnce({ maxResolution: 0 })
  await cast.start(target)
  expect(sessions.slice(1)).toMatchObject([
    { ft: 3, maxResolution: 4 },
    { ft: 3, maxResolution: 0 },
  ])

  sessions[0]!.ended(0)
  expect(events).toEqual([])
  sessions[2]!.started(0)
  expect(events).toEqual([{ type: 'success', data: 0 }])
  await cast.start(target)
  expect(sessions).toHaveLength(3)
})

it.each([
  [0, { code: 1, msg: '投屏已结束' }],
  [-14, { code: -14, msg: '投屏会话被拒绝' }],
  [7, { code: -100, msg: '未知错误 7' }],
])('reports the end %i once, and casts again', async (code, told) => {
  const { cast, events, sessions } = setUp()
  await cast.start(target)
  sessions[0]!.ended(code)
  sessions[0]!.ended(code)
  expect(events).toEqual([{ type: 'sessionEnd', ...told }])
  await cast.start(target)
  expect(sessions).toHaveLength(2)
})

it('casts nothing that was stopped while its receiver was asked', async () => {
  const { cast, sessions, probe } = setUp()
  let answer = () => {}
  probe.mockReturnValueOnce(new Promise(done => (answer = () => done(undefined))))
  const starting = cast.start(target)
  cast.stop()
  answer()
  await starting
  expect(sessions).toEqual([])
})

it('says when there is no plug-in, when the line is lost, and what a Mac refuses', async () => {
  const missing = setUp({ isMissing: true })
  await missing.cast.start(target)
  expect(missing.events).toEqual([{ type: 'sessionEnd', code: -3, msg: '未初始化' }])

  let lose: Tell = () => {}
  let deny: Tell = () => {}
  const { cast, events, calls } = setUp({
    platform: 'darwin',
    plugin: {
      detectSessionHeartBeatLost: (hear: Tell) => (lose = hear),
      onSecurityAndPrivacyAccessDenied: (hear: Tell) => (deny = hear),
    },
  })
  await cast.start(target)
  deny(3)
  expect(events).toEqual([{ type: 'sessionEnd', code: -101, msg: '麦克风权限未开启' }])
  lose(15)
  expect(calls).toEqual([])
  lose(16)
  expect(calls).toEqual(['stop'])
  expect(events[1]).toMatchObject({ code: -17 })
})

it('asks a receiver in both ways', async () => {
  const socket = createSocket('udp4')
  await new Promise<void>(done => socket.bind(0, '127.0.0.1', done))
  const { port } = socket.address()
  onTestFinished(() => void socket.close())
  socket.on('message', (_asked, { port: asker }) => {
    socket.send('{"cmd":"other","ft":9}', asker)
    socket.send('{"cmd":"probe_rsp","ft":"2","max_resolution":4}', asker)
  })
  expect(await probeReceiver(target.ip, port, 30_000)).toEqual({ ft: 2, maxResolution: 4 })

  const server = createServer((asked, reply) => reply.end(asked.url?.endsWith('=127.0.0.1') && '{"ft":5}'))
  await new Promise<void>(done => server.listen(0, '127.0.0.1', done))
  onTestFinished(() => void server.close())
  const http = (server.address() as AddressInfo).port
  expect(await probeReceiver(target.ip, http, 30_000)).toEqual({ ft: 5, maxResolution: 0 })
  expect(await probeReceiver(target.ip, 9)).toBeUndefined()
  expect(await probeReceiver('255.255.255.255', 9)).toBeUndefined()
})
