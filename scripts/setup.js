// Brings what the client needs and this machine lacks: packages, Chromium, and for tests a display.
import { spawnSync } from 'node:child_process'
import { existsSync, statSync } from 'node:fs'
import { delimiter, join } from 'node:path'

const root = join(import.meta.dirname, '..')

function run(title, command, args, env = {}) {
  console.log(`· ${title}`)
  const { status, stdout, stderr } = spawnSync(command, args, {
    cwd: root,
    env: { ...process.env, ...env },
    encoding: 'utf8',
  })
  if (status === 0) return true
  console.error(`${stdout ?? ''}${stderr ?? ''}`.trimEnd().split('\n').slice(-30).join('\n'))
  return false
}

/** The full path of a program on the PATH. */
export function find(...names) {
  for (const folder of (process.env.PATH ?? '').split(delimiter)) {
    const name = names.find(candidate => existsSync(join(folder, candidate)))
    if (name) return join(folder, name)
  }
}

function installPackages() {
  const installed = join(root, 'node_modules/.package-lock.json')
  const lock = join(root, 'package-lock.json')
  if (existsSync(installed) && statSync(installed).mtimeMs >= statSync(lock).mtimeMs) return
  const buildsAddons = find('make') && find('g++') && find('python3')
  if (!buildsAddons) installOnDebian(['make', 'g++', 'python3'], 'a compiler for the database')
  if (
    !run('installing the packages (the database compiles: up to two minutes)', 'npm', [
      'ci',
      '--no-audit',
      '--no-fund',
    ])
  ) {
    throw new Error('the packages could not be installed')
  }
}

function installOnDebian(packages, title) {
  if (!find('apt-get') || process.getuid?.() !== 0) {
    throw new Error(`please install ${title}: ${packages.join(', ')}`)
  }
  const quiet = { DEBIAN_FRONTEND: 'noninteractive' }
  const done =
    run('reading the package lists', 'apt-get', ['update', '-q'], quiet) &&
    run(
      `installing ${title}`,
      'apt-get',
      ['install', '-y', '-q', '--no-install-recommends', ...packages],
      quiet,
    )
  if (!done) throw new Error(`${title} could not be installed`)
}

export const findChromium = () => process.env.KORVANE_CHROMIUM || find('chromium', 'chromium-browser')

/** With `tests`, also a virtual display and a window manager. */
export function setup({ tests = false } = {}) {
  installPackages()
  if (!findChromium()) installOnDebian(['chromium', 'fonts-noto-cjk'], 'Chromium and its Chinese font')
  if (tests && !(find('Xvfb') && find('openbox'))) installOnDebian(['xvfb', 'openbox'], 'a virtual display')
}

if (process.argv[1] === import.meta.filename) setup({ tests: process.argv.includes('--tests') })
