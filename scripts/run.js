// Each command of package.json begins here, in words that old versions of Node know as well.
import { fileURLToPath } from 'url'

const [major, minor] = process.versions.node.split('.').map(Number)
const isTooOld = major < 20 || major === 21 || (major === 20 && minor < 19) || (major === 22 && minor < 12)

if (isTooOld) {
  console.error(`Korvane needs Node 24, 22.12 or 20.19, or a later one of these; this is ${process.version}`)
  process.exitCode = 1
} else {
  const program = new URL(`${process.argv[2]}.js`, import.meta.url)
  process.argv.splice(1, 2, fileURLToPath(program))
  import(program.href)
}
