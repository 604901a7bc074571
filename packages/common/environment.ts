/** What the shell puts into a page before the page's own code runs. All of it is absent under plain Node. */
interface PageStart {
  korvane?: { versionInfo?: { platform?: string } }
  process?: { env?: Record<string, string | undefined>; platform?: string }
}

const start = globalThis as PageStart

export type Environment = Record<string, string | undefined>

/** The `KORVANE_` values that the page inherits from the shell. */
export const pageEnvironment = (): Environment => start.process?.env ?? {}

export const pagePlatform = () => start.korvane?.versionInfo?.platform ?? start.process?.platform ?? ''

/** A value of the environment: parsed when it is JSON, else its text; nothing when unset. */
export function getProcessEnv(name: string): unknown {
  const text = pageEnvironment()[name]
  if (text === undefined) return undefined
  try {
    return JSON.parse(text)
  } catch {
    return text
  }
}

export const getVersions = () => ({
  platform: pagePlatform(),
  version: getProcessEnv('KORVANE_VERSION'),
  buildVersion: getProcessEnv('KORVANE_BUILD_VERSION'),
  stage: getProcessEnv('KORVANE_STAGE'),
  logLevel: getProcessEnv('KORVANE_LOG_LEVEL'),
  logDebug: getProcessEnv('KORVANE_DEBUG'),
})

export function getVersion() {
  const { version, buildVersion } = getVersions()
  return `${version}-${buildVersion}`
}
