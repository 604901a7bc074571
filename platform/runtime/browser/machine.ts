import { existsSync, readdirSync, statfsSync } from 'node:fs'
import { delimiter, isAbsolute, join } from 'node:path'

const isLinux = process.platform === 'linux'

/**
 * The browser itself, where a distribution has put a launcher before it. That runs a dozen tools first, and adds
 * the extensions of the user's browser, which have nothing to do in the client's pages.
 */
export function behindLauncher(program: string, searched = process.env.PATH ?? '') {
  const places = isAbsolute(program) ? [''] : searched.split(delimiter)
  const found = places.map(folder => join(folder, program)).find(existsSync)
  if (!found?.endsWith('/bin/chromium')) return program
  const browser = join(found, '../../lib/chromium/chromium')
  return existsSync(browser) ? browser : program
}

/** Linux offers each card as a device: its own drivers, NVIDIA's, and that of a machine inside Windows. */
const hasGraphicsCard = () => !isLinux || readdirSync('/dev').some(name => /^(dri|nvidia0|dxg)$/.test(name))

/** Processes hand each other their pictures there, and the browser crashes when it is full. */
function lacksSharedMemory() {
  if (!isLinux || !existsSync('/dev/shm')) return false
  const { bavail, bsize } = statfsSync('/dev/shm')
  return bavail * bsize < 4e9
}

/** What depends on the machine. Without a card the browser would set up drivers at each start, and draw without them. */
export const machineSwitches = (withoutAcceleration = false) => [
  ...(withoutAcceleration || !hasGraphicsCard()
    ? ['--disable-gpu', '--disable-software-rasterizer']
    : ['--enable-gpu-rasterization']),
  ...(lacksSharedMemory() ? ['--disable-dev-shm-usage'] : []),
  // The sandbox does not work for root, and is complete for everybody else.
  ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
]
