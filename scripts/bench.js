// Runs the measurements of `bench/`, or those whose names hold one of the given words. Each prints its figures
// with their bars; a missed bar is told and fails nothing.
import { spawn } from 'node:child_process'
import { existsSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import { build } from './build.js'
import { setup } from './setup.js'

const root = join(import.meta.dirname, '..')
const folder = join(root, 'bench')

/** Each runs in a process of its own, so that none disturbs the next. */
async function runAlone(name) {
  const { runnerImport } = await import('vite')
  await runnerImport(join(folder, name), { root, configFile: false, logLevel: 'error' })
}

async function runAll(words) {
  await setup({ tests: true })
  await build()
  const names = (existsSync(folder) ? readdirSync(folder, { recursive: true }) : [])
    .filter(name => /\.bench\.[jt]s$/.test(name))
    .filter(name => !words.length || words.some(word => name.includes(word)))
    .sort()
  let broken = 0
  for (const name of names) {
    console.log(`· ${name.replace(/\.bench\.[jt]s$/, '')}`)
    const args = [import.meta.filename, '--alone', name]
    const code = await new Promise(done =>
      spawn(process.execPath, args, { cwd: root, stdio: 'inherit' }).on('close', done),
    )
    if (code !== 0) broken++
  }
  if (broken) console.log(`${broken} of ${names.length} measurements broke`)
  process.exitCode = broken ? 1 : 0
}

const [first, ...rest] = process.argv.slice(2)
await (first === '--alone' ? runAlone(rest[0]) : runAll(process.argv.slice(2)))
