import { rm } from 'node:fs/promises'
import { type PackageOwner } from '#constant/channels/update'
import { isMac, isWin } from '#main/platform'
import { type Logger, type Shell } from '#main/types'

/** A program that cannot be started gives the same code as a file that is not there. */
const isFileMissing = ({ code, syscall }: NodeJS.ErrnoException) =>
  code === 'ENOENT' && !String(syscall).startsWith('spawn')

/** Says whose an installer is. */
export const packageOwnerOf =
  ({ runtime, deployment }: Pick<Shell, 'runtime' | 'deployment'>, log: Logger) =>
  async (path: string): Promise<PackageOwner> => {
    const { publisher, publisherKey } = deployment
    const name = isWin ? publisher.windows : isMac ? publisher.macos : ''
    if (!(isWin || isMac ? name : publisherKey)) return 'unknown'
    try {
      const found = await runtime.desktop.publisherOf(path, publisherKey)
      const isOwn = found !== undefined && (!name || found === name)
      if (!isOwn) log.warn('安装包签名校验失败', { path, found })
      return isOwn ? 'own' : 'foreign'
    } catch (error) {
      log.error('无法校验安装包签名', { path, error })
      return isFileMissing(error as NodeJS.ErrnoException) ? 'foreign' : 'unknown'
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
    if (owner === 'foreign') {
      await rm(path, { force: true })
      return { state: 'foreign' }
    }
    try {
      if (owner === 'unknown') await files.showInFolder(path)
      else await files.open(path)
      log.info('打开安装包', { path, owner })
      return { state: owner === 'unknown' ? 'shown' : 'opened' }
    } catch (error) {
      log.error('打开安装包失败', { path, error })
      // he may know a program that installs it
      if (owner === 'own') await files.showInFolder(path).catch(() => {})
      return { state: 'failed' }
    }
  })
}
