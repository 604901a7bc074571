// Whose updates a client from these sources takes. An installed client finds the same file beside its own.
import { mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

function readKey(file) {
  try {
    return JSON.parse(readFileSync(file, 'utf8')).key
  } catch {
    return undefined
  }
}

/** The local service signs its releases itself: a profile takes the first key that it meets, and no other one later. */
export async function trustPublisher(service, profile) {
  const offered = await (await fetch(`${service}/static/releases/publisher.json`)).text()
  const file = join(profile, 'publisher.json')
  const known = readKey(file)
  if (!known) {
    mkdirSync(profile, { recursive: true, mode: 0o700 })
    writeFileSync(`${file}.new`, offered)
    renameSync(`${file}.new`, file)
  } else if (known !== JSON.parse(offered).key) {
    console.log(`· the local service signs its updates with a new key, so the client refuses them.
  If it is yours, remove ${file} and start again.`)
  }
}
