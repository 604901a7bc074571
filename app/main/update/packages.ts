import { rm } from 'node:fs/promises'
import type { PackageOwner } from '#constant/channels/update'
import { type Release, isOutdated } from '#constant/releaseVersion'
import { isRefused } from '#constant/upgrade'
import { type Publisher, ownName } from '#main/update/publisher'
import type { Logger, Shell } from '#main/types'

/** A program that cannot be started gives the same code as a file that is not there. */
const isFileMissing = ({ code, syscall }: NodeJS.ErrnoException) =>
  code === 'ENOENT' && !String(syscall).startsWith('spawn')

/** Says whose an installer is, and whether it is out of date. */
export const packageOwnerOf =
  ({ runtime }: Pick<Shell, 'runtime'>, publisher: () => Publisher, running: Release, log: Logger) =>
  async (path: string): Promise<PackageOwner> => {
    const known = publisher()
    const name = ownName(known)
    if (!name) return 'unknown'
    try {
      const found = await runtime.desktop.signatureOf(path, known.key)
      const isOwn = found?.publisher === name
      if (isOwn && !isOutdated(found.release, running)) return 'own'
      log.warn('安装包签名校验失败', { path, found: isOwn ? found.release : found, running })
      return isOwn ? 'outdated' : found ? 'foreign' : 'damaged'
    } catch (error) {
      log.error('无法校验安装包签名', { path, error })
      return isFileMissing(error as NodeJS.ErrnoException) ? 'damaged' : 'unknown'
    }
  }

/** Installers that the page has downloaded. */
export function registerPackageChannels(
  { router, runtime }: Pick<Shell, 'router' | 'runtime'>,
  log: Logger,
  ownerOf: ReturnType<typeof packageOwnerOf>,
) {
  const { files } = runtime.desktop
  router.handle('update.packageOwner', (_from, { path }) => ownerOf(path))
  router.handle('update.openPackage', async (_from, { path }) => {
    const owner = await ownerOf(path)
    if (isRefused(owner)) {
      await rm(path, { force: true })
      return { state: owner }
    }
    if (owner === 'unknown') {
      log.warn('无法校验安装包，未打开', { path })
      return { state: 'unchecked' }
    }
    try {
      await files.open(path)
      log.info('打开安装包', { path, owner })
      return { state: 'opened' }
    } catch (error) {
      log.error('打开安装包失败', { path, error })
      // he may know a program that installs it
      await files.showInFolder(path).catch(() => {})
      return { state: 'failed' }
    }
  })
}
