import { rm } from 'node:fs/promises'
import { type PackageOwner } from '#constant/channels/update'
import { isMac, isWin } from '#main/platform'
import { type Logger, type Shell } from '#main/types'

/** Installers that the page has downloaded. */
export function registerPackageChannels(
  { router, runtime, deployment }: Pick<Shell, 'router' | 'runtime' | 'deployment'>,
  log: Logger,
) {
  const { desktop } = runtime

  async function ownerOf(path: string): Promise<PackageOwner> {
    const { publisher, publisherKey } = deployment
    const name = isWin ? publisher.windows : isMac ? publisher.macos : ''
    if (!(isWin || isMac ? name : publisherKey)) return 'unknown'
    try {
      const found = await desktop.publisherOf(path, publisherKey)
      const isOwn = found !== undefined && (!name || found === name)
      if (!isOwn) log.warn('安装包签名校验失败', { path, found })
      return isOwn ? 'own' : 'foreign'
    } catch (error) {
      log.error('无法校验安装包签名', { path, error })
      return (error as NodeJS.ErrnoException).code === 'ENOENT' && !isProgramMissing(error)
        ? 'foreign'
        : 'unknown'
    }
  }

  router.handle('update.packageOwner', (_from, { path }) => ownerOf(path))
  router.handle('update.openPackage', async (_from, { path }) => {
    const owner = await ownerOf(path)
    if (owner === 'foreign') {
      await rm(path, { force: true })
      return { state: 'foreign' }
    }
    try {
      if (owner === 'unknown') await desktop.files.showInFolder(path)
      else await desktop.files.open(path)
      log.info('打开安装包', { path, owner })
      return { state: owner === 'unknown' ? 'shown' : 'opened' }
    } catch (error) {
      log.error('打开安装包失败', { path, error })
      // he may know a program that installs it
      if (owner === 'own') await desktop.files.showInFolder(path).catch(() => {})
      return { state: 'failed' }
    }
  })
}

/** A program that cannot be started gives the same code as a file that is not there. */
const isProgramMissing = (error: unknown) =>
  String((error as NodeJS.ErrnoException).syscall).startsWith('spawn')
