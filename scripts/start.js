// From a fresh checkout to the running client. The client runs in this process, so that both end together.
import { join } from 'node:path'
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

async function main() {
  const options = checkedOptions()
  if (!options.headless && !hasDisplay()) {
    console.log('· no display')
    options.headless = true
  }
  process.argv.splice(2, Infinity, ...toArguments(options))
  process.chdir(root)
  const { setup } = await import('./setup.js')
  await setup()
  const { build } = await import('./build.js')
  await build()
  if (options.dev) {
    const { servePages } = await import('./pages.js')
    process.env.KORVANE_PAGES = await servePages()
  }
  console.log(`· opening the client${options.headless ? ', without a window on the screen' : ''}`)
  const { launch } = await import('../dist/main/launch.js')
  await launch(options.service ? undefined : localService(options.profile ?? join(root, '.data/profile')))
}

main().catch(error => {
  console.error(error.message)
  process.exit(1)
})
