// The tools that the packages bring. Their short names are programs on some systems alone, so each runs by its file.
import { readFileSync } from 'node:fs'
import { join } from 'node:path'

const packages = join(import.meta.dirname, '../node_modules')

/** The script of a tool, for Node. */
export function scriptOf(tool, owner = tool) {
  const { bin } = JSON.parse(readFileSync(join(packages, owner, 'package.json'), 'utf8'))
  return join(packages, owner, bin[tool])
}
