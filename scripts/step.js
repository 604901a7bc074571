// A line for each step; on a long one, further lines tell how long it has run and what it is at.
import { spawn } from 'node:child_process'

const tick = 10_000

/** Runs a program as one step and keeps what it prints for the case that it fails. Answers whether it succeeded. */
export function runStep(title, command, args, { cwd, env } = {}) {
  console.log(`· ${title}`)
  const begin = Date.now()
  const lines = []
  const child = spawn(command, args, {
    cwd,
    env: { ...process.env, ...env },
    stdio: ['ignore', 'pipe', 'pipe'],
    shell: process.platform === 'win32' && command === 'npm',
  })
  const keep = part => {
    lines.push(
      ...part
        .toString()
        .split(/[\r\n]+/)
        .filter(line => line.trim()),
    )
    lines.splice(0, lines.length - 40)
  }
  child.stdout.on('data', keep)
  child.stderr.on('data', keep)
  const timer = setInterval(() => {
    const seconds = Math.round((Date.now() - begin) / 1000)
    const last = lines.findLast(line => !line.startsWith('npm warn'))
    console.log(`  ${seconds} s${last ? `: ${last.trim().slice(0, 90)}` : ''}`)
  }, tick)
  return new Promise(done => {
    const end = succeeded => {
      clearInterval(timer)
      if (!succeeded) console.error(lines.join('\n'))
      done(succeeded)
    }
    child.on('error', error => {
      lines.push(error.message)
      end(false)
    })
    child.on('close', code => end(code === 0))
  })
}
