// From a fresh checkout to the running client. The client runs in this process, so that both end together.
import { realpathSync } from 'node:fs'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { readOptions, toArguments, usage } from './options.js'

const root = join(import.meta.dirname, '..')

function fail(message) {
  console.error(message)
  process.exit(2)
}

function checkedOptions() {
  try {
    return readOptions(process.argv.slice(2))
  } catch (error) {
    fail(`${error.message}\n\nnpm start -- [options]\n${usage}`)
  }
}

const hasDisplay = () => process.platform !== 'linux' || Boolean(process.env.DISPLAY)

/** It starts beside the browser: the client needs its address only for the first window. */
async function localService(profile) {
  const { joinLocalService } = await import('./localService.js')
  const { url, greeting } = await joinLocalService()
  console.log(greeting)
  const { trustPublisher } = await import('./publisher.js')
  trustPublisher(url, profile).catch(error => console.error(error.message))
  return url
}

/** By the folder that dist leads to now: an address is looked up once in a process. */
const loadClient = async () => import(pathToFileURL(realpathSync(join(root, 'dist/main/launch.js'))).href)

/** Before anything is installed or built: a client that runs already only shows itself, as it was when it started. */
async function callRunning() {
  const { callRunningClient } = await loadClient().catch(() => ({}))
  if (!(await callRunningClient?.())) return false
  const { isBuilt } = await import('./build.js')
  if (!isBuilt()) console.log('· the client runs already; end it first to start what has changed since')
  return true
}

async function main() {
  const options = checkedOptions()
  if (!options.headless && !hasDisplay()) {
    // Somebody sits there and waits for a window.
    if (process.env.WAYLAND_DISPLAY) {
      fail('the client needs Xwayland on a Wayland desktop: please install xwayland and sign in again')
    }
    console.log('· no display')
    options.headless = true
  }
  process.argv.splice(2, Infinity, ...toArguments(options))
  process.chdir(root)
  if (await callRunning()) return
  const { setup } = await import('./setup.js')
  await setup()
  const { build, useBuild } = await import('./build.js')
  await build()
  if (options.dev) {
    const { servePages } = await import('./pages.js')
    process.env.KORVANE_PAGES = await servePages()
  }
  console.log(`· opening the client${options.headless ? ', without a window on the screen' : ''}`)
  useBuild()
  const { launch } = await loadClient()
  const profile = options.profile ?? join(root, '.data/profile')
  await launch(options.service ? undefined : () => localService(profile))
}

main().catch(error => {
  console.error(error.message)
  process.exit(1)
})
