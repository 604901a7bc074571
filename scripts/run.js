// Each command of package.json begins here, in words that old versions of Node know as well.
import { dirname } from 'path'
import { fileURLToPath } from 'url'

const [major, minor] = process.versions.node.split('.').map(Number)
/**
 * So 20.18, 22.11 and all of 21 are refused, while 23 passes.
 */
const isTooOld = major < 20 || major === 21 || (major === 20 && minor < 19) || (major === 22 && minor < 12)

async function findHindrance() {
  if (isTooOld) {
    return `the client needs Node 24, 22.12 or 20.19, or a later one of these; this is ${process.version}`
  }
  // Loaded only after the version check, so that an old Node gives the message above.
  const place = await import('./place.js')
  return place.findHindrance(dirname(dirname(fileURLToPath(import.meta.url))))
}

async function run() {
  const hindrance = await findHindrance()
  if (hindrance) {
    console.error(hindrance)
    process.exit(1)
  }
  const program = new URL(`${process.argv[2]}.js`, import.meta.url)
  // The program must stand in argv[1], where setup.js looks for itself: node, run.js, setup,
  // --tests becomes node, setup.js, --tests.
  process.argv.splice(1, 2, fileURLToPath(program))
  await import(program.href)
}

run().catch(error => {
  console.error(error.message)
  process.exit(1)
})
