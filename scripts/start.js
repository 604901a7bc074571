// From a fresh checkout to the running client. The client runs in this process, so that both end together.
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { readOptions, usage } from './options.js'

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

async function main() {
  const options = checkedOptions()
  if (options.profile) process.argv.splice(process.argv.indexOf('--profile'), 2, '--profile', options.profile)
  process.chdir(root)
  const { setup } = await import('./setup.js')
  await setup()
  const { build } = await import('./build.js')
  await build()
  if (!options.service && existsSync(join(root, 'dist/node/service.js'))) {
    const { joinLocalService } = await import('./localService.js')
    const service = await joinLocalService()
    if (service.greeting) console.log(service.greeting)
    process.env.KORVANE_SERVICE = service.url
  }
  if (options.dev) {
    const { servePages } = await import('./pages.js')
    process.env.KORVANE_PAGES = await servePages()
  }
  console.log('· opening the client')
  await import('../dist/node/main.js')
}

main().catch(error => {
  console.error(error.message)
  process.exit(1)
})
