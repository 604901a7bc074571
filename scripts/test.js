// From a fresh checkout to the verdict. `npm test -- FOLDER...` tests these folders alone, or plays the stories named.
import { spawn } from 'node:child_process'
import { existsSync, mkdirSync, readFileSync, rmSync } from 'node:fs'
import { availableParallelism } from 'node:os'
import { join } from 'node:path'
import { setup } from './setup.js'
import { scriptOf } from './tools.js'

const root = join(import.meta.dirname, '..')
const folders = process.argv.slice(2)
const wrong = folders.filter(folder => !existsSync(join(root, folder)))
if (wrong.length) {
  console.error(`no such folder: ${wrong.join(', ')}`)
  process.exit(2)
}
const stories = folders.filter(folder => join(root, folder).startsWith(join(root, 'e2e')))
const units = folders.filter(folder => !stories.includes(folder))
const total = { passed: 0, failed: 0, skipped: 0 }

/** Runs a Vitest project and adds its figures; a run that dies before it reports counts as a failure. */
async function vitest(title, args) {
  console.log(`· ${title}`)
  const report = join(root, `.cache/tests-${process.pid}.json`)
  const code = await new Promise(done =>
    spawn(
      process.execPath,
      [
        scriptOf('vitest'),
        'run',
        '--reporter=dot',
        '--reporter=json',
        `--outputFile.json=${report}`,
        '--passWithNoTests',
        ...args,
      ],
      { cwd: root, stdio: 'inherit' },
    ).on('close', done),
  )
  if (!existsSync(report)) {
    total.failed++
    return
  }
  const { numPassedTests, numFailedTests, numPendingTests, numTodoTests } = JSON.parse(
    readFileSync(report, 'utf8'),
  )
  rmSync(report)
  total.passed += numPassedTests
  total.failed += code !== 0 && numFailedTests === 0 ? 1 : numFailedTests
  total.skipped += numPendingTests + numTodoTests
}

/** A step that cannot be done is a failure like a failing test: the verdict still comes last. */
async function attempt(step) {
  try {
    if ((await step()) !== false) return true
  } catch (error) {
    console.error(error.message)
  }
  total.failed++
  return false
}

async function run() {
  mkdirSync(join(root, '.cache'), { recursive: true })
  if (!(await attempt(() => setup({ tests: true })))) return
  const { check } = await import('./check.js')
  const { build } = await import('./build.js')
  const isAll = !folders.length
  // The types take one core for a minute, the client half of that; the tests have the others meanwhile.
  const [built] = await Promise.all([
    (isAll || stories.length) && attempt(build),
    attempt(() => check(folders)),
    (isAll || units.length) && vitest('unit tests', units),
  ])
  if (!built) return
  // A client keeps one core and a half busy, and waits in between.
  const atOnce = Math.max(1, Math.floor(availableParallelism() / 2))
  const config = ['--config', 'e2e/vitest.config.ts', `--maxWorkers=${atOnce}`]
  await vitest('stories in a real browser', [...config, ...stories])
}

await run()
const skipped = total.skipped ? `, ${total.skipped} skipped` : ''
const part = process.platform === 'linux' ? '' : ', without the tests of the Linux desktop'
console.log(`${total.passed} passed, ${total.failed} failed${skipped}${part}`)
process.exit(total.failed ? 1 : 0)
