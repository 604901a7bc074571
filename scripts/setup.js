// Brings what the client needs and this machine lacks: packages, Chromium, and for tests a display.
import { spawnSync } from 'node:child_process'
import { existsSync, lstatSync, readFileSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { runStep } from './step.js'

const root = join(import.meta.dirname, '..')

/** The full path of a program on the PATH. */
export function find(...names) {
  for (const folder of (process.env.PATH ?? '').split(delimiter)) {
    const name = names.find(candidate => existsSync(join(folder, candidate)))
    if (name) return join(folder, name)
  }
}

/** The installed packages are those of the lock file; packages of other systems may be missing. */
function packagesMatch() {
  const read = file => {
    try {
      return JSON.parse(readFileSync(join(root, file), 'utf8')).packages
    } catch {
      return {}
    }
  }
  const installed = read('node_modules/.package-lock.json')
  return Object.entries(read('package-lock.json')).every(
    ([path, { version, optional }]) =>
      !path || installed[path]?.version === version || (optional && !installed[path]),
  )
}

async function installPackages() {
  // A further worktree may link the packages of the first one; these are not ours to replace.
  if (lstatSync(join(root, 'node_modules'), { throwIfNoEntry: false })?.isSymbolicLink()) return
  if (packagesMatch()) return
  const tools = ['make', 'g++', 'python3'].filter(name => !find(name))
  if (tools.length && canInstall()) await installOnDebian(tools, 'a compiler for the database')
  const title = 'installing the packages (the database may compile: up to two minutes)'
  // Addons compile against Node's own headers where these came with it, and need no download then.
  const nodeFolder = join(process.execPath, '../..')
  const hasHeaders = existsSync(join(nodeFolder, 'include/node/node.h'))
  const env = hasHeaders ? { npm_config_nodedir: nodeFolder } : {}
  if (await runStep(title, 'npm', ['ci', '--no-audit', '--no-fund'], { cwd: root, env })) return
  const missing = ['make', 'g++', 'python3'].filter(name => !find(name))
  const hint = missing.length ? `; please install ${missing.join(', ')} and start again` : ''
  throw new Error(`the packages could not be installed${hint}`)
}

const canInstall = () => Boolean(find('apt-get')) && process.getuid?.() === 0

async function installOnDebian(packages, title) {
  if (!canInstall()) {
    const how = find('apt-get') ? `: sudo apt-get install ${packages.join(' ')}` : ` (${packages.join(', ')})`
    throw new Error(`please install ${title}${how}`)
  }
  const env = { DEBIAN_FRONTEND: 'noninteractive' }
  const install = ['install', '-y', '-q', '--no-install-recommends', ...packages]
  const done =
    (await runStep('reading the package lists', 'apt-get', ['update', '-q'], { env })) &&
    (await runStep(`installing ${title}`, 'apt-get', install, { env }))
  if (!done) throw new Error(`${title} could not be installed`)
}

export function findChromium() {
  const chosen = process.env.KORVANE_CHROMIUM
  if (chosen && !existsSync(chosen)) throw new Error(`KORVANE_CHROMIUM names no file: ${chosen}`)
  return chosen || find('chromium', 'chromium-browser')
}

async function installBrowser() {
  if (findChromium()) return
  // Small tools come along through which the client shows file dialogs and opens links.
  const packages = ['chromium', 'fonts-noto-cjk', 'zenity', 'xdg-utils']
  try {
    await installOnDebian(packages, 'Chromium and its Chinese font')
  } catch (error) {
    throw new Error(`${error.message}; or set KORVANE_CHROMIUM to its path`, { cause: error })
  }
}

/** Tests open windows on a display of their own, talk to a message bus of their own and look at Chinese text. */
async function installTestTools() {
  const packages = [
    ['xvfb', () => find('Xvfb')],
    ['openbox', () => find('openbox')],
    ['dbus-daemon', () => find('dbus-daemon')],
    ['zenity', () => find('zenity')],
    ['xdotool', () => find('xdotool')],
    ['x11-xserver-utils', () => find('xrandr')],
    ['fonts-noto-cjk', () => spawnSync('fc-list', [':lang=zh'], { encoding: 'utf8' }).stdout],
  ]
  const missing = packages.filter(([, isThere]) => !isThere()).map(([name]) => name)
  if (missing.length) await installOnDebian(missing, 'what the tests need')
}

/** With `tests`, also a virtual display and its company. */
export async function setup({ browser = true, tests = false } = {}) {
  await installPackages()
  if (browser) await installBrowser()
  if (tests) await installTestTools()
}

if (process.argv[1] === import.meta.filename) await setup({ tests: process.argv.includes('--tests') })
