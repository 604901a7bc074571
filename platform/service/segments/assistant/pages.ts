import { existsSync, readFileSync, readdirSync } from 'node:fs'
import { basename, join } from 'node:path'

/** Where the pages lie in their package. */
export const pagesFolder = 'vpah5'

/** The client's own build of them, beside the service's or above its sources. */
const places = ['../renderer/vpa', '../../../../dist/renderer/vpa'].map(place =>
  join(import.meta.dirname, place),
)

const builtPages = () => places.find(place => existsSync(join(place, 'index.html')))

/** One of their scripts and styles. */
export function pageFile(name: string): Buffer | undefined {
  const folder = builtPages()
  const file = folder && join(folder, 'assets', basename(name))
  return file && existsSync(file) ? readFileSync(file) : undefined
}

/** The assistant's pages as a package. Nothing before the client was built. */
export function assistantPages(): Record<string, Buffer> | undefined {
  const folder = builtPages()
  if (!folder) return undefined
  const files = readdirSync(folder, { recursive: true, withFileTypes: true }).filter(entry => entry.isFile())
  return Object.fromEntries(
    files
      .map(({ parentPath, name }) => join(parentPath, name))
      .toSorted()
      .map(path => [
        join(pagesFolder, path.slice(folder.length + 1)).replaceAll('\\', '/'),
        readFileSync(path),
      ]),
  )
}
