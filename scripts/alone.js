// Of several starts of this checkout, one installs or builds. The others wait for it, and find it done.
import {
  appendFileSync,
  existsSync,
  linkSync,
  mkdirSync,
  readFileSync,
  renameSync,
  statSync,
  unlinkSync,
  writeFileSync,
} from 'node:fs'
import { uptime } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'

const folder = join(import.meta.dirname, '../.cache')

/** `rmSync` of Node 24.0 to 24.13 refuses a link to a folder, and on Windows finds nothing below a Chinese name. */
export function removeFile(path) {
  try {
    unlinkSync(path)
  } catch (error) {
    if (error.code !== 'ENOENT') throw error
  }
}

/** In a container, one that has ended may stay in the list for good. */
const isZombie = pid =>
  process.platform === 'linux' && readFileSync(`/proc/${pid}/stat`, 'latin1').includes(') Z ')

export function isAlive(pid) {
  try {
    process.kill(pid, 0)
    return !isZombie(pid)
  } catch (error) {
    return error.code === 'EPERM'
  }
}

/** The first living process that holds the lock. The numbers of those before the computer's last start mean nothing. */
function holderOf(file) {
  try {
    if (statSync(file).mtimeMs < Date.now() - uptime() * 1000) return undefined
    return readFileSync(file, 'utf8')
      .split(' ')
      .map(Number)
      .find(pid => pid !== process.pid && isAlive(pid))
  } catch {
    return undefined
  }
}

/** Whole at once, so that nobody finds it empty. */
function take(file) {
  const own = `${file}.${process.pid}`
  writeFileSync(own, String(process.pid))
  try {
    linkSync(own, file)
    return true
  } catch (error) {
    if (error.code !== 'EEXIST') throw error
    return false
  } finally {
    removeFile(own)
  }
}

/** Another start may have taken the lock since we looked: that one gets it back. */
function removeStale(file) {
  const aside = `${file}.${process.pid}-stale`
  try {
    renameSync(file, aside)
    if (holderOf(aside)) renameSync(aside, file)
    else removeFile(aside)
  } catch {
    // Somebody else was quicker.
  }
}

const lockOf = name => join(folder, name)

export const isTaken = name => existsSync(lockOf(name))

/**
 * Runs `act` while no other start of this checkout does the same. It gets a function that is told of programs which
 * may go on when this process is killed: the next start waits for these as well.
 */
export async function alone(name, title, act) {
  const file = lockOf(name)
  mkdirSync(folder, { recursive: true })
  for (let told = false; !take(file);) {
    const holder = holderOf(file)
    if (!holder) {
      removeStale(file)
      continue
    }
    if (!told) console.log(`· waiting for another start that ${title} (process ${holder})`)
    told = true
    await sleep(100)
  }
  try {
    return await act(pid => appendFileSync(file, ` ${pid}`))
  } finally {
    removeFile(file)
  }
}
