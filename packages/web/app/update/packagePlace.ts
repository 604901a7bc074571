import { appConfig, envFlags } from '#common/appConfig'
import { MeetingInviteType, MeetingType } from '#common/constants'
import { pageArchitecture } from '#common/environment'
import { logger } from '#common/logger'
import { askShell } from '#common/shell'
import { http } from '#http'
import type { ReleaseCheck } from '#http/updater'
import { getMeetingSupportTypes } from '#web/meetings/support'

export interface PackageDescription {
  url: string
  fileName: string
  type: 'zip' | 'dmg' | 'exe' | 'deb'
}

const category = (): string => appConfig.versionCategory
export const isMainProduct = () => category() === 'pc_mirrel'

/** Folders of the Linux packages, by the processor. */
const linuxFolders: Record<string, string> = { arm64: 'arm64', loong64: 'loongarch64' }

/** Everything of a release lies below this address. */
export function packageBaseUrl({ packageInfoYml, zipUrl, autoUpdateURL, matchFilter }: ReleaseCheck): string {
  if (packageInfoYml) return packageInfoYml.slice(0, packageInfoYml.lastIndexOf('/') + 1)
  const line = category().startsWith('pc_mirrel') ? envFlags.alpha && 'alpha' : `enterprise/${category()}`
  const folder = matchFilter === 'BelowReleasedVersionFilter' ? 'release' : 'beta'
  return [zipUrl || autoUpdateURL, folder, line].filter(Boolean).join('/')
}

/** The names come from the service; no sign in them leads to another folder. */
const fileNameOf = ({ version, build }: ReleaseCheck, type: PackageDescription['type']) =>
  `zeq_${version}_${build}.${type}`.replaceAll(/[^\w.+-]/g, '_')

/** Windows 8.1 and what came before have packages of their own. */
export async function isWinHigh(): Promise<boolean> {
  return envFlags.windows && Number.parseFloat((await askShell('get-client-info')).osversion) > 6.3
}

const withTime = (url: string) => `${url}${url.includes('?') ? '&' : '?'}t=${Date.now()}`

async function probeMacPackage(canary: ReleaseCheck, name: string) {
  const folder = pageArchitecture() === 'arm64' ? 'mac/arm64' : 'mac'
  const url = `${canary.zipUrl || packageBaseUrl(canary)}/${folder}/${name}`
  const probe = withTime(url)
  try {
    await http.head(probe, { option: { notMultiple: true } })
    return url
  } catch (error) {
    logger.info({ message: '未找到安装包', extra: { url: probe, error } })
    return ''
  }
}

export async function findMacPackage(canary: ReleaseCheck): Promise<PackageDescription | null> {
  for (const type of ['zip', 'dmg'] as const) {
    const url = await probeMacPackage(canary, `zeq.${type}`)
    if (url) return { url, fileName: fileNameOf(canary, type), type }
  }
  return null
}

/** The installer of a release for this computer. Nothing when it has none. */
export async function getPackagePath(canary: ReleaseCheck): Promise<PackageDescription | null> {
  if (envFlags.macos) return findMacPackage(canary)
  const type = envFlags.windows ? 'exe' : 'deb'
  const fileName = fileNameOf(canary, type)
  if (type === 'deb' && canary.packageUrl) return { url: canary.packageUrl, fileName, type }
  const folder = envFlags.windows
    ? (await isWinHigh())
      ? 'win-high'
      : 'win32'
    : `linux/${linuxFolders[pageArchitecture()] ?? 'x64'}`
  return { url: `${packageBaseUrl(canary)}/${folder}/zeq.${type}`, fileName, type }
}

/** One provider's meetings run with 32 bits alone; whoever may use them has packages of his own. */
async function needs32Bits(): Promise<boolean> {
  const { supportTypes } = await getMeetingSupportTypes(MeetingInviteType.START_MEETING, '')
  return supportTypes.includes(MeetingType.ZHUMU)
}

/** Where the whole-package updater finds the release. */
export async function feedUrl(canary: ReleaseCheck): Promise<string> {
  const base = canary.zipUrl || packageBaseUrl(canary)
  if (canary.packageInfoYml) return base
  if (envFlags.windows) {
    const folder = `${base}/${(await isWinHigh()) ? 'win-high' : 'win32'}`
    return (await needs32Bits()) ? folder : `${folder}/x64`
  }
  if (!envFlags.macos) return base
  return `${base}/mac${pageArchitecture() === 'arm64' ? '/arm64' : ''}`
}
