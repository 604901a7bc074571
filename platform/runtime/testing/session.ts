import { type ChildProcess, spawn } from 'node:child_process'
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Readable } from 'node:stream'

/** A desktop session of its own: a display nobody sees, a window manager, a message bus without any service. */
export interface TestSession {
  /** As ':93', for DISPLAY. */
  display: string
  /** For DBUS_SESSION_BUS_ADDRESS. */
  busAddress: string
  stop(): Promise<void>
}

const busSettings = `<busconfig>
  <type>session</type>
  <listen>unix:tmpdir=/tmp</listen>
  <auth>EXTERNAL</auth>
  <policy context="default">
    <allow send_destination="*" eavesdrop="true"/>
    <allow eavesdrop="true"/>
    <allow own="*"/>
  </policy>
</busconfig>`

const firstLine = (stream: Readable, program: string) =>
  new Promise<string>((done, failed) => {
    let text = ''
    stream.on('data', part => {
      text += String(part)
      if (text.includes('\n')) done(text.split('\n')[0]!)
    })
    stream.on('close', () => failed(new Error(`${program} did not start`)))
  })

const ended = (child: ChildProcess) =>
  new Promise<void>(done => (child.exitCode === null ? child.once('exit', () => done()) : done()))

export async function startSession({ size = '1280x800' } = {}): Promise<TestSession> {
  const folder = await mkdtemp(join(tmpdir(), 'korvane-session-'))
  const settings = join(folder, 'bus.conf')
  await writeFile(settings, busSettings)
  const children: ChildProcess[] = []
  const start = (program: string, args: string[], env = process.env) => {
    const child = spawn(program, args, { env, stdio: ['ignore', 'pipe', 'ignore', 'pipe'] })
    child.on('error', () => child.stdout?.destroy())
    children.push(child)
    return child
  }
  // The server takes the first free number and tells it on the fourth channel.
  const server = start('Xvfb', ['-displayfd', '3', '-screen', '0', `${size}x24`, '-nolisten', 'tcp'])
  const bus = start('dbus-daemon', [`--config-file=${settings}`, '--nofork', '--print-address'])
  const [number, busAddress] = await Promise.all([
    firstLine(server.stdio[3] as Readable, 'Xvfb'),
    firstLine(bus.stdout!, 'dbus-daemon'),
  ])
  const display = `:${number}`
  // Given a command to run, the window manager runs it once it is ready.
  const manager = start('openbox', ['--startup', 'echo ready'], { ...process.env, DISPLAY: display })
  await firstLine(manager.stdout!, 'openbox')
  return {
    display,
    busAddress,
    async stop() {
      for (const child of children.toReversed()) {
        child.kill()
        await ended(child)
      }
      await rm(folder, { recursive: true })
    },
  }
}
