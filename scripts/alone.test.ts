/*
 * Tests the lock of alone.js with real processes, since it depends on process ids and on what a
 * killed process leaves behind. Each start runs a small program that takes the lock, does the
 * given act and hands back all it printed. The acts write to a shared file or to their output,
 * from which the tests read the order of events.
 */
import { spawn } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, it } from 'vitest'

const folder = mkdtempSync(join(tmpdir(), 'alone-'))
afterAll(() => rmSync(folder, { recursive: true }))

/** A start that does this alone. Ends with what it has printed. */
function start(name: string, act: string, hear = (_said: string) => {}) {
  // The process id in the lock's name is filled in here, so it is the test's own: starts of one
  // run share the lock, and other runs have theirs.
  const program = `
    import { spawn } from 'node:child_process'
    import { appendFileSync } from 'node:fs'
    import { setTimeout as sleep } from 'node:timers/promises'
    import { alone, isAlive } from '${new URL('alone.js', import.meta.url).href}'
    await alone('${name}-${process.pid}', 'is tested', async started => { ${act} })`
  const child = spawn(process.execPath, ['--input-type=module', '-e', program])
  let said = ''
  child.stdout.on('data', text => hear((said += String(text))))
  child.stderr.on('data', text => (said += String(text)))
  return new Promise<string>(done => child.once('close', () => done(said)))
}

it('lets one start after the other work, also after one that was killed', async () => {
  const notes = join(folder, 'notes')
  const note = (word: string) => `appendFileSync(${JSON.stringify(notes)}, '${word} ');`
  // SIGKILL skips the finally block, so the lock file stays and the six starts below must clear
  // it.
  await start('turns', `${note('killed')} process.kill(process.pid, 'SIGKILL')`)
  await Promise.all(
    Array.from({ length: 6 }, () => start('turns', `${note('in')} await sleep(50); ${note('out')}`)),
  )
  // Two starts at work together would leave "in in" somewhere in the notes.
  expect(readFileSync(notes, 'utf8')).toBe(`killed ${'in out '.repeat(6)}`)
})

it('waits for the program that a killed start has left behind', async () => {
  const leave = `
    const { pid } = spawn('sleep', ['60'], { detached: true, stdio: 'ignore' })
    started(pid)
    console.log(pid)
    process.kill(process.pid, 'SIGKILL')`
  const left = Number(await start('rest', leave))
  const waiting = `· waiting for another start that is tested (process ${left})\n`
  // The left program sleeps for a minute, so it is killed as soon as the waiting line appears. The
  // act then prints false, which shows that the lock came free after that program's end.
  const said = await start('rest', `console.log(isAlive(${left}))`, text => {
    if (text === waiting) process.kill(left)
  })
  expect(said).toBe(`${waiting}false\n`)
})
