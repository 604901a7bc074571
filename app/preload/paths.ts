/** Path work without the shell: what a page joins, it wants at once. */
export interface Paths {
  join(...parts: string[]): string
  resolve(...parts: string[]): string
}

/** Takes out "." and what ".." undoes; above the root there is nothing. */
function settle(segments: readonly string[], isAbsolute: boolean) {
  const kept: string[] = []
  for (const segment of segments) {
    if (segment === '' || segment === '.') continue
    if (segment !== '..') kept.push(segment)
    else if (kept.length && kept.at(-1) !== '..') kept.pop()
    else if (!isAbsolute) kept.push('..')
  }
  return kept
}

export function createPaths(platform: string, folder: string): Paths {
  const isWindows = platform === 'win32'
  const separator = isWindows ? '\\' : '/'
  const splitter = isWindows ? /[\\/]/ : /\//
  /** "C:\", "\\server\share\" or "/". */
  const rootOf = (path: string) =>
    (isWindows ? /^(?:[a-z]:[\\/]?|[\\/]{2}[^\\/]+[\\/]+[^\\/]+[\\/]?|[\\/])/i : /^\//).exec(path)?.[0] ?? ''
  const isAbsolute = (path: string) =>
    isWindows ? /[\\/]$|^[\\/]{2}/.test(rootOf(path)) : path.startsWith('/')

  const normalize = (path: string) => {
    const root = rootOf(path)
    const rest = settle(path.slice(root.length).split(splitter), root !== '').join(separator)
    const end = rest && splitter.test(path.at(-1) ?? '') ? separator : ''
    return (isWindows ? root.replaceAll('/', '\\') : root) + rest + end || '.'
  }

  return {
    join(...parts) {
      const given = parts.filter(Boolean)
      const path = given.join(separator)
      // Two slashes name a server only where one part begins with them.
      const isAsMeant = !isWindows || /^[\\/]{2}[^\\/]/.test(given[0] ?? '')
      return normalize(isAsMeant ? path : path.replace(/^[\\/]{2,}/, separator))
    },
    resolve(...parts) {
      let path = ''
      for (const part of [folder, ...parts]) {
        if (!part) continue
        // "\\top" stays on the drive.
        const drive = isWindows && /^[\\/](?![\\/])/.test(part) ? path.slice(0, 2) : ''
        path = isAbsolute(part) || !path ? drive + part : `${path}${separator}${part}`
      }
      const settled = normalize(path)
      return settled.length > rootOf(settled).length ? settled.replace(/[\\/]$/, '') : settled
    },
  }
}
