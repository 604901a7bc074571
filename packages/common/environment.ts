export type Environment = Readonly<Record<string, string | undefined>>

/** Where the shell has found the company's own server since the page began. */
let moved: Environment = {}
export const moveServer = (address: string | undefined) =>
  void (moved = address ? { KORVANE_DOMAIN: address } : {})

/** The `KORVANE_` values, which the page inherits from the shell. */
export const pageEnvironment = (): Environment => ({
  ...(globalThis.processEnv ?? globalThis.process?.env),
  ...moved,
})

export const pagePlatform = (): string =>
  globalThis.korvane?.versionInfo?.platform ?? globalThis.process?.platform ?? ''

/** Of the processor, as Node calls it: "x64". The user agent names the same one everywhere. */
export const pageArchitecture = (): string =>
  globalThis.korvane?.versionInfo?.arch ?? globalThis.process?.arch ?? ''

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
  // always a text: 9.10 is not 9.1
  version: pageEnvironment().KORVANE_VERSION,
  buildVersion: getProcessEnv('KORVANE_BUILD_VERSION'),
  stage: getProcessEnv('KORVANE_STAGE'),
  logLevel: getProcessEnv('KORVANE_LOG_LEVEL'),
  logDebug: getProcessEnv('KORVANE_DEBUG'),
})

export function getVersion() {
  const { version, buildVersion } = getVersions()
  return `${version}-${buildVersion}`
}
