// A line for each step; on a long one, further lines tell how long it has run and what it is at.
import { spawn } from 'node:child_process'

const tick = 10_000
const isWindows = process.platform === 'win32'
const endings = ['SIGINT', 'SIGTERM', 'SIGHUP']

/**
 * Runs a program as one step and keeps what it prints for the case that it fails. Answers whether it succeeded. When
 * this process is interrupted, the program and its own ones end at once, or with `lasting` when their work is done.
 */
export function runStep(title, command, args, { cwd, env, lasting = false, started } = {}) {
  console.log(`· ${title}`)
  const begin = Date.now()
  const lines = []
  // Windows knows npm as a script of the command line, which takes one text.
  const asText = isWindows && command === 'npm'
  const child = spawn(asText ? [command, ...args].join(' ') : command, asText ? [] : args, {
    cwd,
    env: { ...process.env, ...env },
    stdio: ['ignore', 'pipe', 'pipe'],
    shell: asText,
    // Ctrl+C would reach it, too, and each program has its own way to clean up.
    detached: !isWindows,
  })
  if (child.pid) started?.(child.pid)
  function interrupt(signal) {
    try {
      if (!lasting) process.kill(isWindows ? child.pid : -child.pid, 'SIGKILL')
    } catch {
      // It has just ended.
    }
    process.kill(process.pid, signal)
  }
  for (const signal of endings) process.once(signal, interrupt)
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
      for (const signal of endings) process.off(signal, interrupt)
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
