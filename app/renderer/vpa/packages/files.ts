import { webOrigin } from '#constant/serviceOrigins'
import { panelBridge } from '../bridge'
import { jxEnv } from '../environment'
import { isServiceAddress } from '../serviceAddress'
import { getLocalServer } from './localServer'

/** Ids and versions come from outside, and become names of folders. */
function plainName(name: string) {
  if (/^[\w-][\w.-]{0,99}$/.test(name) && !name.includes('..')) return name
  throw new Error(`no name for a folder: ${name}`)
}

/** Below the folder that the panel gives. */
export const inCache = (...parts: string[]) => [jxEnv.cache, ...parts.map(plainName)].join('/')

function bridge() {
  const found = panelBridge()
  if (!found) throw new Error('当前环境暂不支持 serverAPI')
  return found
}

export const exists = async (path: string): Promise<boolean> =>
  Boolean(
    await bridge()
      .fs.existsSync(path)
      .catch(() => false),
  )

export const removeFolder = (path: string) => bridge().fs.remove(path)

/** Packages bring code, so not everybody may offer one. */
const mayOffer = (address: string) =>
  isServiceAddress(address) || (getLocalServer() !== undefined && webOrigin(address) === getLocalServer())

/** Loads an archive of the service and unpacks it. A broken attempt leaves nothing that counts as whole. */
export async function fetchArchive(address: string, folder: string): Promise<void> {
  if (!mayOffer(address)) throw new Error('the package does not come from the service')
  const archive = `${folder}.zip`
  const { fs, extractZip } = bridge()
  await fs.downloadFile({ remote: address, savePath: archive })
  if (await exists(folder)) await fs.remove(folder)
  await extractZip(archive, { dir: folder })
  void fs.remove(archive).catch(() => {})
}

/**
 * A package of the pages or of a card; resolves with its folder. Each version has one of its own, so what is in use stays
 * until the new one is whole and recorded.
 */
export async function fetchPackage(address: string, id: string, version: string): Promise<string> {
  const folder = inCache('serverAPI', 'unZip', 'pemmoLight', id, version)
  await fetchArchive(address, folder)
  return folder
}
