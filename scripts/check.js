// Format, lint and types. `node scripts/check.js FOLDER...` formats and lints these folders alone.
import { spawn } from 'node:child_process'
import { join } from 'node:path'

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

export async function check(folders = []) {
  const results = await Promise.all([
    run('format', 'oxfmt', ['--check', '--no-error-on-unmatched-pattern', ...folders]),
    run('lint', 'oxlint', ['--quiet', ...folders]),
    run('types of the shell', 'tsc', ['-p', 'tsconfig.shell.json', '--pretty', 'false']),
    run('types of plain page code', 'tsc', ['-p', 'tsconfig.plain.json', '--pretty', 'false']),
    run('types of components', 'vue-tsc', ['-p', 'tsconfig.json', '--pretty', 'false']),
  ])
  for (const { name, failed, text } of results) {
    console.log(`${failed ? '✗' : '✓'} ${name}`)
    if (failed) console.log(text.trimEnd())
  }
  return results.every(result => !result.failed)
}

if (process.argv[1] === import.meta.filename) process.exit((await check(process.argv.slice(2))) ? 0 : 1)
