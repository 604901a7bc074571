/** The browser of this machine, when there is one. */
export function findChromium(): string | undefined
/** One that the PATH does not name. */
export function findInstalledBrowser(
  platform?: NodeJS.Platform,
  env?: Record<string, string | undefined>,
): string | undefined
