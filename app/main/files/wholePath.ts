import { homedir } from 'node:os'
import { isAbsolute, relative } from 'node:path'

/** A place that a page names to write there. What is no whole path would mean one in the client's own folder. */
export function wholePath(path: unknown): string {
  if (typeof path === 'string' && isAbsolute(path)) return path
  throw new TypeError(`this is no whole path: ${JSON.stringify(path)}`)
}

const holdsHome = (path: string) => !/^\.\.|^[a-z]:/i.test(relative(path, homedir()))

/** What a page wants to remove. One wrong place among them, and none goes. */
export function removablePaths(paths: unknown): string[] {
  // a text would be taken for a list of its letters
  if (!Array.isArray(paths)) throw new TypeError('this is no list of paths')
  const whole = paths.filter(path => path !== '').map(wholePath)
  const home = whole.find(holdsHome)
  if (home) throw new TypeError(`the user's own folder lies there: ${home}`)
  return whole
}
