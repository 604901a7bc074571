/*
 * Chooses the desktop for this start. The headless one is checked first, so it works on each
 * platform, even one without services of its own. The others are imported only within their
 * branch, so a start loads no module of another system.
 */
import { HeadlessDesktop } from '#runtime/desktop/headless'
import { obeyParent } from '#runtime/desktop/stageCalls'
import { RuntimeError } from '#runtime/errors'
import type { Desktop } from '#runtime/types'

/** The services of this system, or their stand-in for tests and machines without a display. */
export async function openDesktop(options: { profile: string; headless: boolean }): Promise<Desktop> {
  if (options.headless) {
    const desktop = new HeadlessDesktop(options.profile)
    // This does nothing unless the client was started with a message channel to its parent.
    obeyParent(desktop.stage)
    return desktop
  }
  if (process.platform === 'win32') {
    const { openWindowsDesktop } = await import('#runtime/desktop/windows')
    return openWindowsDesktop(options.profile)
  }
  if (process.platform === 'darwin') {
    const { openMacDesktop } = await import('#runtime/desktop/macos')
    return openMacDesktop(options.profile)
  }
  if (process.platform !== 'linux') {
    throw new RuntimeError('NotSupported', `no desktop services for ${process.platform}: use --headless`)
  }
  const { openLinuxDesktop } = await import('#runtime/desktop/linux')
  return openLinuxDesktop(options.profile)
}
