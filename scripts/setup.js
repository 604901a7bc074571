// Brings what the client needs and this machine lacks: packages, Chromium, and for tests a display.
import { spawnSync } from 'node:child_process'
import { existsSync, lstatSync, readFileSync, realpathSync, statfsSync } from 'node:fs'
import { createRequire } from 'node:module'
import { homedir } from 'node:os'
import { delimiter, join } from 'node:path'
import { alone, isTaken, removeFile } from './alone.js'
import { findHindrance } from './place.js'
import { runStep } from './step.js'

const root = join(import.meta.dirname, '..')
const isLinux = process.platform === 'linux'

/** The full path of a program on the PATH. */
export function find(...names) {
  for (const folder of (process.env.PATH ?? '').split(delimiter)) {
    const name = names.find(candidate => existsSync(join(folder, candidate)))
    if (name) return join(folder, name)
  }
}

/** npm writes it last. */
const installedList = 'node_modules/.package-lock.json'

/**
 * The database is compiled for one version of Node, which looks for its own number in it. That of another version is
 * not even tried: it would stay loaded, and the client in this process would get it in the place of the new one.
 */
function fitsThisNode() {
  const addon = join(root, 'node_modules/better-sqlite3/build/Release/better_sqlite3.node')
  try {
    if (!readFileSync(addon).includes(`node_register_module_v${process.versions.modules}`)) return false
    createRequire(import.meta.url)(addon)
    return true
  } catch {
    return false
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
  const installed = read(installedList)
  const isThere = path => existsSync(join(root, path, 'package.json'))
  return (
    Object.entries(read('package-lock.json')).every(
      ([path, { version, optional }]) =>
        !path || (installed[path] ? installed[path].version === version && isThere(path) : optional),
    ) && fitsThisNode()
  )
}

function packagesAreMissing() {
  // A further worktree may link the packages of the first one; these are not ours to replace.
  const folder = join(root, 'node_modules')
  if (!lstatSync(folder, { throwIfNoEntry: false })?.isSymbolicLink()) return !packagesMatch()
  if (fitsThisNode()) return false
  throw new Error(`these packages were installed for another version of Node: ${realpathSync(folder)}`)
}

async function installPackages(started) {
  const hindrance = findHindrance(root, ['node_modules'])
  if (hindrance) throw new Error(hindrance)
  removeFile(join(root, installedList))
  // Addons compile against Node's own headers where these came with it, and need no download then.
  const nodeFolder = join(process.execPath, '../..')
  const hasHeaders = existsSync(join(nodeFolder, 'include/node/node.h'))
  // Even after `npm test --silent`, a failure says why.
  const env = { npm_config_loglevel: 'notice', ...(hasHeaders && { npm_config_nodedir: nodeFolder }) }
  const title = 'installing the packages (the database may compile: up to two minutes)'
  if (await runStep(title, 'npm', ['ci', '--no-audit', '--no-fund'], { cwd: root, env, started })) return
  throw new Error(`the packages could not be installed${compilerHint()}`)
}

const compilers = {
  win32: `Python and Visual Studio's build tools, with "Desktop development with C++"`,
  darwin: `Xcode's command line tools: xcode-select --install`,
}

/** The database compiles where no ready-made one can be had. */
function compilerHint() {
  const others = compilers[process.platform]
  if (others) return `; if a compiler was missing, please install ${others}`
  const tools = missing(compiler)
  return tools.length ? `; please install ${tools.join(', ')} and start again` : ''
}

/** Where systems keep programs that the PATH does not name. */
const programFolders = {
  darwin: () => ['/Applications', join(homedir(), 'Applications')],
  win32: env => [env.LOCALAPPDATA, env.ProgramFiles, env['ProgramFiles(x86)']].filter(Boolean),
}
/** Chromium first: only with that one the client is tested. */
const browserPrograms = {
  darwin: [
    'Chromium.app/Contents/MacOS/Chromium',
    'Google Chrome.app/Contents/MacOS/Google Chrome',
    'Microsoft Edge.app/Contents/MacOS/Microsoft Edge',
  ],
  win32: [
    'Chromium/Application/chrome.exe',
    'Google/Chrome/Application/chrome.exe',
    'Microsoft/Edge/Application/msedge.exe',
  ],
}

export function findInstalledBrowser(platform = process.platform, env = process.env) {
  const folders = programFolders[platform]?.(env) ?? []
  const programs = browserPrograms[platform] ?? []
  return programs.flatMap(program => folders.map(folder => join(folder, program))).find(existsSync)
}

export function findChromium() {
  const chosen = process.env.KORVANE_CHROMIUM
  if (chosen && !existsSync(chosen)) throw new Error(`KORVANE_CHROMIUM names no file: ${chosen}`)
  return (
    chosen ||
    find('chromium', 'chromium-browser') ||
    findInstalledBrowser() ||
    // Where the client's own can be installed, that comes first.
    (canInstall() ? undefined : find('google-chrome', 'google-chrome-stable', 'microsoft-edge'))
  )
}

/** Debian's packages, each with the sign that it is there. */
const compiler = {
  make: () => find('make'),
  'g++': () => find('g++'),
  python3: () => find('python3'),
}
const browser = {
  chromium: findChromium,
}
/** What comes with a new Chromium: Chinese letters, emoji, file dialogs, and the way to open links. */
const companions = ['fonts-noto-cjk', 'fonts-noto-color-emoji', 'zenity', 'xdg-utils']
/** Tests open windows on a display of their own, talk over a message bus of their own and look at Chinese text. */
const testTools = {
  xvfb: () => find('Xvfb'),
  openbox: () => find('openbox'),
  'dbus-daemon': () => find('dbus-daemon'),
  zenity: () => find('zenity'),
  xdotool: () => find('xdotool'),
  'x11-xserver-utils': () => find('xrandr'),
  'xdg-utils': () => find('xdg-open'),
  'fonts-noto-cjk': () => spawnSync('fc-list', [':lang=zh'], { encoding: 'utf8' }).stdout,
}
const missing = table => Object.keys(table).filter(name => !table[name]())

const canInstall = () => Boolean(find('apt-get')) && process.getuid?.() === 0

async function installOnDebian(names, started) {
  const options = { env: { DEBIAN_FRONTEND: 'noninteractive' }, lasting: true, started }
  const install = ['install', '-y', '-q', '--no-install-recommends', ...names]
  const done =
    (await runStep('reading the package lists', 'apt-get', ['update', '-q'], options)) &&
    (await runStep(`installing ${names.join(', ')}`, 'apt-get', install, options))
  if (!done) throw new Error(`these could not be installed: ${names.join(', ')}`)
}

/** What the machine lacks. With `tests`, also a virtual display and its company. */
function look({ client = true, tests = false }) {
  const packages = packagesAreMissing()
  const tools = packages && isLinux ? missing(compiler) : []
  const needed = [...(client ? missing(browser) : []), ...(tests && isLinux ? missing(testTools) : [])]
  if (needed.includes('chromium') && isLinux) needed.push(...companions)
  return { packages, tools, needed }
}

/** What the user has to do himself, on each system in its own words. */
function requestFor(needed) {
  if (!isLinux) {
    const example =
      process.platform === 'win32' ? 'C:\\...\\chrome.exe' : '/.../Chromium.app/Contents/MacOS/Chromium'
    return `please install Chromium, Chrome or Edge, or set KORVANE_CHROMIUM to the path of one: ${example}`
  }
  const command = find('apt-get') ? `sudo apt-get install ${needed.join(' ')}` : needed.join(', ')
  const choice = needed.includes('chromium') ? ' (or set KORVANE_CHROMIUM to the path of a Chromium)' : ''
  return `please install what is missing: ${command}${choice}`
}

async function install({ packages, tools, needed }, started) {
  const names = [...new Set([...tools, ...needed])]
  if (!canInstall() && needed.length) throw new Error(requestFor(needed))
  const system = names.length && canInstall() ? installOnDebian(names, started) : Promise.resolve()
  // Both take a minute or two, and only a missing compiler holds the second one up.
  if (tools.length) await system
  const steps = await Promise.allSettled([system, packages && installPackages(started)])
  for (const { reason } of steps) if (reason) throw reason
}

/** Nothing works then, and few programs say why. */
function checkRoom() {
  const { bavail, bsize } = statfsSync(root)
  if (bavail * bsize < 10e6) throw new Error(`the disk of ${root} is full: please make room and start again`)
}

export async function setup(options = {}) {
  checkRoom()
  const { packages, needed } = look(options)
  if (packages || needed.length || isTaken('installing')) {
    await alone('installing', 'installs what is missing', started => install(look(options), started))
  }
  if (options.client !== false) process.env.KORVANE_CHROMIUM = findChromium()
}

if (process.argv[1] === import.meta.filename) await setup({ tests: process.argv.includes('--tests') })
