// Format, lint and types. `node scripts/check.js FOLDER...` looks at these folders alone, and at what has types with them.
import { spawn } from 'node:child_process'
import { readFileSync } from 'node:fs'
import { join, relative, resolve } from 'node:path'

const root = join(import.meta.dirname, '..')
const bin = name => join(root, 'node_modules/.bin', name)

/** Runs a tool and keeps what it prints, so that tools side by side do not mix their lines. */
function run(name, command, args) {
  return new Promise(done => {
    const child = spawn(bin(command), args, {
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
  ['types of the shell', 'tsc', 'tsconfig.shell.json'],
  ['types of plain page code', 'tsc', 'tsconfig.plain.json'],
  ['types of components', 'vue-tsc', 'tsconfig.json'],
]

/** Whether something of the folder belongs to the project. */
function concerns(project, folder) {
  const { include } = JSON.parse(readFileSync(join(root, project), 'utf8'))
  const path = relative(root, resolve(root, folder))
  return include.some(place => path.startsWith(place) || place.startsWith(path))
}

export async function check(folders = []) {
  const results = await Promise.all([
    run('format', 'oxfmt', ['--check', '--no-error-on-unmatched-pattern', ...folders]),
    run('lint', 'oxlint', ['--quiet', ...folders]),
    ...typed
      .filter(([, , project]) => !folders.length || folders.some(folder => concerns(project, folder)))
      .map(([name, command, project]) => run(name, command, ['-p', project, '--pretty', 'false'])),
  ])
  for (const { name, failed, text } of results) {
    console.log(`${failed ? '✗' : '✓'} ${name}`)
    if (failed) console.log(text.trimEnd())
  }
  return results.every(result => !result.failed)
}

if (process.argv[1] === import.meta.filename) process.exit((await check(process.argv.slice(2))) ? 0 : 1)
