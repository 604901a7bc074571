/*
 * Opens the Windows desktop for the client by starting a helper process, the host, and building
 * the parts of the desktop around it. PowerShell gets the C# source as its first input line,
 * compiles it and then serves requests on the same stream. When that cannot be done, a plain host
 * takes its place, notices go through the browser, and no native windows are told. Screens are
 * opened before the tray, which needs them. The parts share one host, so closing the desktop
 * closes it for them together.
 */
import { join } from 'node:path'
import { appModelId } from '#constant/product'
import { createClipboard } from '#runtime/desktop/host/clipboard'
import { Host, type HostLink, startHost, type SystemParts } from '#runtime/desktop/host/host'
import { createNotifications } from '#runtime/desktop/host/notifications'
import { HostPower } from '#runtime/desktop/host/power'
import { HostScreens } from '#runtime/desktop/host/screens'
import { createTrays } from '#runtime/desktop/host/tray'
import { BrowserNotifications } from '#runtime/desktop/browserNotifications'
import { createVault, keyInFile, type KeyGuard } from '#runtime/desktop/keyFile'
import { createUsageSampler } from '#runtime/desktop/processUsage'
import { runTool } from '#runtime/desktop/runTool'
import { WindowsApplication } from '#runtime/desktop/windows/application'
import { createDialogs } from '#runtime/desktop/windows/dialogs'
import { layoutOf } from '#runtime/desktop/windows/displays'
import { createFiles } from '#runtime/desktop/windows/files'
import { fromHtmlFormat, toHtmlFormat } from '#runtime/desktop/windows/htmlFormat'
import { powerShell } from '#runtime/desktop/windows/powerShell'
import { startPlainHost } from '#runtime/desktop/windows/plainHost'
import { releasable } from '#runtime/desktop/releasable'
import { createShortcuts } from '#runtime/desktop/windows/shortcuts'
import { createSignatureOf } from '#runtime/desktop/windows/signature'
import { createWindows } from '#runtime/desktop/windows/windows'
import type { Desktop } from '#runtime/types'
import source from './windows/host.cs?raw'

/** The host's own source is the first line that it gets. */
const starter = `
  $ErrorActionPreference = 'Stop'
  $requests = New-Object IO.StreamReader([Console]::OpenStandardInput(), (New-Object Text.UTF8Encoding $false))
  $source = [Text.Encoding]::UTF8.GetString([Convert]::FromBase64String($requests.ReadLine()))
  Add-Type -IgnoreWarnings -TypeDefinition $source -ReferencedAssemblies @('System.Core', 'System.Drawing',
    'System.Security', 'System.Web.Extensions', 'System.Windows.Forms', 'Microsoft.VisualBasic')
  [Korvane.Host]::Run($requests)`

/**
 * Base64 keeps the whole source within one line, which is what the starter's single ReadLine
 * takes. Whatever follows on the stream is left for Run as requests.
 */
const startWindowsHost = () =>
  startHost(...powerShell(starter), `${Buffer.from(source).toString('base64')}\n`)

/**
 * Either switch alone can silence notices: the first holds for the user's programs together, the
 * second for this client's id.
 */
const noticeSwitches = [
  { key: 'Software\\Microsoft\\Windows\\CurrentVersion\\PushNotifications', name: 'ToastEnabled' },
  {
    key: `Software\\Microsoft\\Windows\\CurrentVersion\\Notifications\\Settings\\${appModelId}`,
    name: 'Enabled',
  },
]

/** Companies forbid PowerShell, or what it would compile: then it cannot be started, or ends at once. */
async function openHost(start: () => HostLink) {
  const host = new Host(start)
  try {
    // The first call proves that the host was compiled and answers, and its result is needed for
    // the application anyway.
    return { host, folders: await host.call('folders') }
  } catch (error) {
    // A host that failed is closed before the error goes on, so that it does not linger beside the
    // one that replaces it.
    host.close()
    throw error
  }
}

/**
 * Returns nothing, so that the caller finds undefined in place of a host and turns to the plain
 * one.
 */
const tellRefused = (error: Error) => {
  process.emitWarning(`PowerShell cannot serve the client here: ${error.message}`)
}

/** Of all programs, and of the client. A switch that was never touched is on. */
async function areNoticesWanted(host: Host) {
  // The host gives registry values as text and null for a missing one. So a stored number 0
  // arrives as '0', and [null, '1'] counts as wanted.
  const found = await Promise.all(noticeSwitches.map(place => host.call('readRegistry', place)))
  return !found.includes('0')
}

/** How many reasons there are to keep the screen lit and the system awake. */
function createWakefulness(host: Host) {
  // Two holders of the screen make 2; when one lets go, 1 is left and the screen stays lit. The
  // host hears only whether each count is above 0.
  const reasons = { screen: 0, system: 0 }
  const tell = () => host.tell('keepAwake', { screen: reasons.screen > 0, system: reasons.system > 0 })
  host.keep(tell)
  return (what: 'screen' | 'system') => {
    // Each hold can be released once. A second call of the same release would otherwise take away
    // the reason of another holder.
    let isHeld = true
    reasons[what]++
    tell()
    return () => {
      if (!isHeld) return
      isHeld = false
      reasons[what]--
      tell()
    }
  }
}

export async function openWindowsDesktop(
  profile: string,
  { start = startWindowsHost, run = runTool }: SystemParts = {},
): Promise<Desktop> {
  // A refusal becomes a warning and leaves this undefined. An error of the plain host is not
  // caught and reaches the caller.
  const full = await openHost(start).catch(tellRefused)
  const { host, folders } = full ?? (await openHost(startPlainHost))
  const screens = await HostScreens.open(host, layoutOf)
  // Keys travel as base64, since the host's requests and answers are lines of JSON, which cannot
  // hold raw bytes.
  const guard: KeyGuard = {
    protect: async key => Buffer.from(await host.call('protect', { data: key.toString('base64') }), 'base64'),
    unprotect: async guarded =>
      Buffer.from(await host.call('unprotect', { data: guarded.toString('base64') }), 'base64'),
  }
  return {
    isPlain: !full,
    screens,
    application: new WindowsApplication(profile, host, folders),
    dialogs: createDialogs(host),
    tray: createTrays(host, screens),
    notifications: full
      ? { ...createNotifications(host), areWanted: () => areNoticesWanted(host) }
      : new BrowserNotifications(),
    clipboard: createClipboard(host, { write: toHtmlFormat, read: fromHtmlFormat }),
    shortcuts: releasable(createShortcuts(host)),
    power: new HostPower(host, {
      idleTime: () => host.call('idleTime'),
      isOnBattery: () => host.call('isOnBattery'),
      keepAwake: createWakefulness(host),
    }),
    vault: createVault(() => keyInFile(join(profile, 'key'), guard)),
    files: createFiles(host),
    nativeWindows: full ? createWindows(host) : { next: () => Promise.resolve(undefined) },
    usageOf: createUsageSampler(pids => host.call('usage', { pids: [...pids] })),
    signatureOf: createSignatureOf(run),
    async close() {
      host.close()
    },
  }
}
