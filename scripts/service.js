// The local service alone: `npm run service -- --port N --data FILE --control`.
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { build } from './build.js'
import { setup } from './setup.js'

await setup({ client: false })
await build()
const program = join(import.meta.dirname, '../dist/main/service.js')
process.argv[1] = program
await import(pathToFileURL(program).href)
