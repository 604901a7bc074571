import type { PageStart } from '#constant/pageStart'
import type { VersionInfo } from '#constant/records'
import { pageEnvironment } from '#main/settings/environment'
import type { BrelWindow, Shell } from '#main/types'

export const getVersions = ({ ctx }: Pick<Shell, 'ctx'>): VersionInfo => ({
  version: ctx.version,
  buildVersion: ctx.buildVersion,
  stage: ctx.pcStage,
  platform: process.platform,
  arch: process.arch,
  logLevel: ctx.logLevel,
  logDebug: ctx.logDebug,
})

/** What an own page finds at its start. */
export const pageStart = (shell: Pick<Shell, 'ctx' | 'deployment' | 'development'>): PageStart => ({
  versionInfo: getVersions(shell),
  processEnv: pageEnvironment(),
  deploymentSettings: shell.deployment,
  folder: process.cwd(),
  development: shell.development,
})

/** The same for the page of a window that has been asked for so. */
export const windowStart = (shell: Parameters<typeof pageStart>[0], options: BrelWindow['options']) => ({
  ...pageStart(shell),
  loading: options.showLoading,
  isWidget: options.bzid !== undefined,
})
