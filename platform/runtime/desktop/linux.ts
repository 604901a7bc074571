/*
 * Puts the Linux desktop together from its parts. The X server and the screens come first, and a
 * failure there fails the whole opening. The buses are handed on as functions that open them, so a
 * desktop without a bus still opens, and the parts that use the session bus share one connection.
 * Texts are sealed with a key from the profile's file or from the keyring.
 */
import { homedir } from 'node:os'
import { join } from 'node:path'
import { createVault, keyInFile, readKey } from '#runtime/desktop/keyFile'
import { dataFolder, LinuxApplication } from '#runtime/desktop/linux/application'
import { type Bus, openBus } from '#runtime/desktop/linux/bus'
import { createClipboard } from '#runtime/desktop/linux/clipboard'
import { createDialogs } from '#runtime/desktop/linux/dialogs'
import { createFiles } from '#runtime/desktop/linux/files'
import { packageSignature } from '#runtime/desktop/linux/packageSignature'
import { createNotifications } from '#runtime/desktop/linux/notifications'
import { LinuxPower } from '#runtime/desktop/linux/power'
import { LinuxScreens } from '#runtime/desktop/linux/screens'
import { keyInKeyring } from '#runtime/desktop/linux/secretKey'
import { releasable } from '#runtime/desktop/releasable'
import { createShortcuts } from '#runtime/desktop/linux/shortcuts'
import { createTrays } from '#runtime/desktop/linux/tray'
import { createUsageSampler } from '#runtime/desktop/processUsage'
import { createWindows } from '#runtime/desktop/linux/windows'
import { openXServer } from '#runtime/desktop/linux/xserver'
import type { Desktop } from '#runtime/types'

/** Opened when first needed; tried again after a failure, since a bus may come up later. */
function lazyBus(which: 'session' | 'system') {
  // The promise is kept and not the bus, so those who ask while it is still opening get the same
  // one.
  let opening: Promise<Bus> | undefined
  const open = () => {
    opening ??= openBus(which).catch(error => {
      opening = undefined
      throw error
    })
    return opening
  }
  // A bus that nobody asked for is not opened just to be closed, and errors are swallowed, so
  // `close` below goes on to the X server.
  const close = () => opening?.then(bus => bus.close()).catch(() => {})
  return { open, close }
}

export async function openLinuxDesktop(profile: string): Promise<Desktop> {
  const x = await openXServer()
  const session = lazyBus('session')
  const system = lazyBus('system')
  const screens = await LinuxScreens.open(x)
  const application = new LinuxApplication(profile, session.open)
  const tray = createTrays()
  const keyFile = join(profile, 'key')

  /** The keyring is the better place, but texts sealed before it was there stay readable. */
  const findKey = async () => {
    // A file that is there but cannot be read throws here, outside the try, so no other key is
    // taken in its place.
    const known = await readKey(keyFile)
    if (known) return known
    try {
      return await keyInKeyring(await session.open())
    } catch {
      // Without a bus or a keyring the key is made in the file. From then on the look above finds
      // it, even when a keyring comes up later.
      return keyInFile(keyFile)
    }
  }

  return {
    application,
    screens,
    nativeWindows: createWindows(x),
    usageOf: createUsageSampler(),
    signatureOf: packageSignature,
    tray,
    dialogs: createDialogs(homedir(), x),
    notifications: createNotifications(session.open),
    clipboard: createClipboard(x),
    shortcuts: releasable(createShortcuts(x)),
    power: new LinuxPower(x, session.open, system.open),
    vault: createVault(findKey),
    files: createFiles(session.open, dataFolder()),
    async close() {
      tray.close()
      await Promise.all([session.close(), system.close()])
      x.close()
    },
  }
}
