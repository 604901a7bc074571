import { fieldsOf, textOf } from '#common/json'
import { getData, setData } from '../util/values'
import { type OfferedPackage, checkPackage } from './check'
import { exists, fetchPackage, pagesId, removeFolder } from './files'

/** The assistant's pages as the service gives them out: newer than those of the installation. */
interface BasePackage {
  version: string
  /** Of its "index.html". */
  path: string
}

const key = 'VPA_V_KEY'
/** Folders of earlier pages. One of them may still be shown. */
const keyOfOld = 'replacedPages'

/** The newest pages that are here, whole. */
export async function installedPages(): Promise<BasePackage | undefined> {
  const { version, path } = fieldsOf(getData(key))
  const known = { version: textOf(version), path: textOf(path) }
  return known.path && (await exists(known.path)) ? known : undefined
}

/** A file's address in this web view, which shows those below the page's own origin. */
export const pageAddress = (path: string) =>
  `${location.protocol === 'file:' ? 'file://' : location.origin}/${path.replaceAll('\\', '/').split('/').map(encodeURIComponent).join('/').replace(/^\//, '')}`

export const addressOf = ({ path }: BasePackage) => `${pageAddress(path)}?open-node-api=1`

const replaced = () => [getData(keyOfOld) ?? []].flat().map(textOf)

/** The page that is shown still loads parts of itself from its folder. */
function removeOldPages() {
  const isShown = (folder: string) => location.href.startsWith(`${pageAddress(folder)}/`)
  const old = replaced()
  if (!old.length) return
  for (const folder of old) if (!isShown(folder)) void removeFolder(folder).catch(() => {})
  setData(keyOfOld, old.filter(isShown))
}

/** A newer one has taken its place. What still shows it may go on; the next page removes it. */
export const retire = (folder: string) => setData(keyOfOld, [...replaced(), folder])

async function install({ sourse, version }: OfferedPackage, before?: BasePackage): Promise<BasePackage> {
  const folder = await fetchPackage(sourse, pagesId, version)
  const path = `${folder}/${pagesId}/index.html`
  if (!(await exists(path))) throw new Error('the package holds no page')
  const installed = { version, path }
  setData(key, installed)
  setData(
    keyOfOld,
    replaced().filter(each => each !== folder),
  )
  const old = before?.path.replace(`/${pagesId}/index.html`, '')
  if (old && old !== folder) retire(old)
  return installed
}

/** Fetches what is offered and this computer has not. Nothing when all is as it should be. */
export async function newerPages(): Promise<(() => Promise<BasePackage>) | undefined> {
  removeOldPages()
  const offered = await checkPackage(0)
  if (!offered?.sourse) return undefined
  const known = await installedPages()
  return known?.version === offered.version ? undefined : () => install(offered, known)
}
