import { panelBridge } from '../bridge'
import { jxEnv } from '../environment'
import { isServiceAddress } from '../serviceAddress'

/** Below the folder that the panel gives. */
const inCache = (...parts: string[]) => [jxEnv.cache, 'serverAPI', ...parts].join('/')

/** Ids and versions come from outside, and become names of folders. */
function plainName(name: string) {
  if (/^[\w-][\w.-]{0,99}$/.test(name) && !name.includes('..')) return name
  throw new Error(`no name for a folder: ${name}`)
}

/** An address as the name of a file; a signed one is longer than a name may be. */
async function nameOf(address: string) {
  const bytes = new Uint8Array(await crypto.subtle.digest('SHA-256', new TextEncoder().encode(address)))
  return Array.from(bytes.slice(0, 16), byte => byte.toString(16).padStart(2, '0')).join('')
}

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

/**
 * Loads and unpacks a package of the service; resolves with its folder. Each version has one of its own, so what is in
 * use stays until the new one is whole and recorded.
 */
export async function fetchPackage(address: string, id: string, version: string): Promise<string> {
  if (!isServiceAddress(address)) throw new Error('the package does not come from the service')
  const folder = inCache('unZip', 'pemmoLight', plainName(id), plainName(version))
  const archive = inCache('getH5Zip', `${await nameOf(address)}.zip`)
  const { fs, extractZip } = bridge()
  await fs.downloadFile({ remote: address, savePath: archive })
  // of an attempt that broke off
  if (await exists(folder)) await fs.remove(folder)
  await extractZip(archive, { dir: folder })
  void fs.remove(archive).catch(() => {})
  return folder
}
