import { createHash } from 'node:crypto'
import { isAbsolute, join, relative, sep } from 'node:path'

/** The folders below which each folder is a package of its own, whatever versions it holds. */
const homes = [join('light-app', 'app-resource'), 'offlineApps']

/** Where the assistant's panels, and the plain assistant, unpack pages and cards. */
const assistantHomes = ['vpa', 'app-resource', 'serverAPI']

/** A part of a host's name. */
const digest = (folder: string) => createHash('sha256').update(folder).digest('hex').slice(0, 16)

/** The steps from the folder down to the path; none for what lies outside of it. */
function stepsBelow(folder: string, path: string) {
  const way = relative(folder, path)
  const steps = way.split(sep)
  // Another drive gives a whole path.
  return !way || steps[0] === '..' || isAbsolute(way) ? [] : steps
}

/**
 * Which web app a local file belongs to. The assistant's launcher comes with the client, its further pages are
 * unpacked below the user data; all of them share their storage.
 */
export const createPackages = (userData: string, pages: string) => (path: string) => {
  const [own] = stepsBelow(pages, path)
  const [first] = stepsBelow(userData, path)
  if (own === 'vpa' || own === 'assets' || assistantHomes.includes(first ?? '')) return 'assistant'
  for (const home of homes) {
    const [folder, ...rest] = stepsBelow(join(userData, home), path)
    if (folder && rest.length) return digest(`${home.replaceAll(sep, '/')}/${folder}`)
  }
  return undefined
}
