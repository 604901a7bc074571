// Format, lint and types. `node scripts/check.js FOLDER...` looks at these folders alone, and at what has types with them.
import { spawn } from 'node:child_process'
import { readFileSync } from 'node:fs'
import { join, relative, resolve, sep } from 'node:path'
import { scriptOf } from './tools.js'

const root = join(import.meta.dirname, '..')

/** Runs a tool and keeps what it prints, so that tools side by side do not mix their lines. */
function run(name, script, args) {
  return new Promise(done => {
    const child = spawn(process.execPath, [script, ...args], {
      cwd: root,
      env: { ...process.env, NODE_OPTIONS: '--max-old-space-size=8192' },
    })
    const parts = []
    child.stdout.on('data', part => parts.push(part))
    child.stderr.on('data', part => parts.push(part))
    child.on('close', code => done({ name, failed: code !== 0, text: Buffer.concat(parts).toString() }))
  })
}

const typed = [
  ['types of the shell', scriptOf('tsc', 'typescript'), 'tsconfig.shell.json'],
  ['types of plain page code', scriptOf('tsc', 'typescript'), 'tsconfig.plain.json'],
  ['types of components', scriptOf('vue-tsc'), 'tsconfig.json'],
]

/** Whether something of the folder belongs to the project. */
function concerns(project, folder) {
  const { include } = JSON.parse(readFileSync(join(root, project), 'utf8'))
  const path = relative(root, resolve(root, folder)).replaceAll(sep, '/')
  return include.some(place => path.startsWith(place) || place.startsWith(path))
}

export async function check(folders = []) {
  const results = await Promise.all([
    run('format', scriptOf('oxfmt'), ['--check', '--no-error-on-unmatched-pattern', ...folders]),
    run('lint', scriptOf('oxlint'), ['--quiet', ...folders]),
    ...typed
      .filter(([, , project]) => !folders.length || folders.some(folder => concerns(project, folder)))
      .map(([name, script, project]) => run(name, script, ['-p', project, '--pretty', 'false'])),
  ])
  for (const { name, failed, text } of results) {
    console.log(`${failed ? '✗' : '✓'} ${name}`)
    if (failed) console.log(text.trimEnd())
  }
  return results.every(result => !result.failed)
}

if (process.argv[1] === import.meta.filename) process.exit((await check(process.argv.slice(2))) ? 0 : 1)
