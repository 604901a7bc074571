import type { LoadingMode } from '#constant/browserKinds'
import type { VersionInfo } from '#constant/records'
import type { DeploymentSettings } from '#constant/deploymentSettings'

/** What the shell gives an own page at its making, so that it is there before the page's code runs. */
export interface PageStart {
  versionInfo: VersionInfo
  /** The client's environment values, as texts. */
  processEnv: Record<string, string>
  deploymentSettings: DeploymentSettings
  /** The shell's working folder: relative paths start there. */
  folder: string
  /** Pages come from the development server. */
  development: boolean
  /** Covers the page until it, or the end of its load, takes the cover away. */
  loading?: LoadingMode
  /** The page fills a widget on the desktop. */
  isWidget?: boolean
}
