import { spawn } from 'node:child_process'
import { lstatSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, it } from 'vitest'
import { until } from '#common/testing/until'
import { newProfile, removeProfile } from './client'

const started: { client: ReturnType<typeof start>; profile: string }[] = []

/** `npm start` as a user types it. */
const start = (...args: string[]) => startIn({ DISPLAY: '' }, ...args)

function startIn(session: NodeJS.ProcessEnv, ...args: string[]) {
  const program = join(import.meta.dirname, '../scripts/start.js')
  const child = spawn(process.execPath, [program, ...args], { env: { ...process.env, ...session } })
  const output: string[] = []
  child.stdout.on('data', text => output.push(String(text)))
  child.stderr.on('data', text => output.push(String(text)))
  const ended = new Promise<number | null>(done => child.once('exit', done))
  return { process: child, ended, output: () => output.join('') }
}

afterAll(async () => {
  for (const { client } of started) client.process.kill('SIGKILL')
  for (const { client, profile } of started) {
    await client.ended
    await removeProfile(profile)
  }
})

it.each([
  [['--prolife', '/tmp/x'], "Unknown option '--prolife'"],
  [['--debug-port', 'many'], '--debug-port needs a number'],
  [['--service', 'example.com'], '--service needs an http address'],
])('says what is wrong with %j', async (args, message) => {
  const client = start(...args)
  expect(await client.ended).toBe(2)
  expect(client.output()).toContain(message)
})

it('says what a Wayland desktop lacks, and opens no client that nobody sees', async () => {
  const client = startIn({ DISPLAY: '', WAYLAND_DISPLAY: 'wayland-0' })
  expect(await client.ended).toBe(2)
  expect(client.output()).toContain('install xwayland')
})

it('shares one local service between clients, and ends it with the last one', async () => {
  const run = () => {
    const profile = newProfile()
    const client = start('--profile', profile)
    started.push({ client, profile })
    const address = until('the client', () => {
      const isOpen = client.output().includes('opening the client, without a window on the screen')
      return isOpen && /http:\/\/127\.0\.0\.1:\d+/.exec(client.output())?.[0]
    })
    return { client, address, profile }
  }
  const [first, second] = [run(), run()]
  const address = await first.address
  expect(await second.address).toBe(address)
  const isUp = () =>
    fetch(`${address}/client-settings.json`).then(
      answer => answer.ok,
      () => false,
    )
  // one that runs already keeps its files: nothing is looked for, installed or built
  await until('its browser', () => lstatSync(join(first.profile, 'SingletonLock'), { throwIfNoEntry: false }))
  const again = start('--profile', first.profile)
  expect(await again.ended).toBe(0)
  expect(again.output()).toBe('· no display\nKorvane主窗口已激活，关闭当前实例\n')
  first.client.process.kill()
  await first.client.ended
  await new Promise(done => setTimeout(done, 3500))
  expect(await isUp()).toBe(true)
  // However a client ends: this one has no time to say goodbye.
  second.client.process.kill('SIGKILL')
  await until('the end of the service', async () => !(await isUp()))
})

/** A disk of its own, which nobody else sees: it holds the profile and has no room for anything more. */
const onFullDisk = `
mount -t tmpfs -o size=200m none "$0"
cp -a "$1" "$0/profile"
cat /dev/zero > "$0/filling" 2> /dev/null
exec "$2" "$3" --headless --profile "$0/profile"`

it.skipIf(process.getuid?.() !== 0)('ends and says why when the disk is full', async () => {
  const disk = mkdtempSync(join(tmpdir(), 'disk-'))
  const profile = newProfile()
  const program = join(import.meta.dirname, '../dist/main/index.js')
  const parts = [onFullDisk, disk, profile, process.execPath, program]
  const client = spawn('unshare', ['--mount', 'sh', '-c', ...parts])
  let said = ''
  client.stderr.on('data', text => (said += String(text)))
  expect(await new Promise(done => client.once('exit', done))).toBe(1)
  expect(said).toMatch(/disk of .* is full|ENOSPC/)
  await removeProfile(profile)
  rmSync(disk, { recursive: true })
})
