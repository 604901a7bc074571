/*
 * Builds the macOS desktop around one osascript process, the host, which runs the script in
 * macos/host.js and serves the tray, the clipboard, the screens and the trash. Services without
 * need of it get only run, which starts command line tools. The host is created first and the
 * screens are opened on it, because the tray needs both. Global shortcuts and native windows
 * answer with fixed values.
 */
import { releasable } from '#runtime/desktop/releasable'
import { createClipboard } from '#runtime/desktop/host/clipboard'
import { Host, startHost, type SystemParts } from '#runtime/desktop/host/host'
import { HostPower } from '#runtime/desktop/host/power'
import { HostScreens } from '#runtime/desktop/host/screens'
import { createTrays } from '#runtime/desktop/host/tray'
import { createVault } from '#runtime/desktop/keyFile'
import { MacApplication } from '#runtime/desktop/macos/application'
import { createDialogs } from '#runtime/desktop/macos/dialogs'
import { layoutOf } from '#runtime/desktop/macos/displays'
import { createFiles } from '#runtime/desktop/macos/files'
import { createPowerParts } from '#runtime/desktop/macos/power'
import { createReader } from '#runtime/desktop/macos/processes'
import { keyInKeychain } from '#runtime/desktop/macos/secretKey'
import { createSignatureOf } from '#runtime/desktop/macos/signature'
import { createUsageSampler } from '#runtime/desktop/processUsage'
import { runTool } from '#runtime/desktop/runTool'
import { BrowserNotifications } from '#runtime/desktop/browserNotifications'
import type { Desktop } from '#runtime/types'
import source from './macos/host.js?raw'

/**
 * The script goes along as the text after -e, so it needs no file of its own on the disk. Without
 * -l JavaScript the tool would read it as AppleScript.
 */
const startMacHost = () => startHost('/usr/bin/osascript', ['-l', 'JavaScript', '-e', source])

/** The system tells nobody but bundled programs when its source of power changes. */
const supplyPause = 60_000

export async function openMacDesktop(
  profile: string,
  { start = startMacHost, run = runTool }: SystemParts = {},
): Promise<Desktop> {
  const host = new Host(start)
  const screens = await HostScreens.open(host, layoutOf)
  // Stands in for the missing notice: once a minute 'supply' is emitted on the host, as if the
  // system had told of a change.
  const timer = setInterval(() => host.emit('supply'), supplyPause)
  // The timer alone must not keep the process running.
  timer.unref()
  return {
    screens,
    application: new MacApplication(profile, run),
    dialogs: createDialogs(run),
    tray: createTrays(host, screens),
    notifications: new BrowserNotifications(),
    clipboard: createClipboard(host),
    // Keys of all programs are heard by native code alone.
    shortcuts: releasable({
      // A caller gets false, not an error, and isRegistered agrees with that answer.
      register: () => Promise.resolve(false),
      unregister() {},
      isRegistered: () => false,
    }),
    power: new HostPower(host, createPowerParts(run)),
    vault: createVault(() => keyInKeychain(run)),
    files: createFiles(host, run),
    nativeWindows: { next: () => Promise.resolve(undefined) },
    usageOf: createUsageSampler(createReader(run)),
    signatureOf: createSignatureOf(run),
    async close() {
      clearInterval(timer)
      host.close()
    },
  }
}
