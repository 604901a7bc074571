import type { PageMessages } from '#constant/channels'
import { type DataSyncContents, dataSyncChannels } from '#constant/dataSync'
import { type ShellEvent, type ShellEvents, isShellEvent } from '#constant/events'
import type { DataSync, Korvane, Renderer, UsageEvent } from '#preload/bridge'
import type { Invoke } from '#preload/signatures'

/** The page's only door to the shell. Pages that were opened in a plain browser have none behind it. */
export const hasShell = (): boolean => Boolean(globalThis.korvane)

/** Asks the shell. It rejects in a page that was opened without one. */
export const askShell: Invoke = (channel, ...args) =>
  globalThis.korvane
    ? globalThis.korvane.invoke(channel, ...args)
    : Promise.reject(new Error(`no shell answers '${channel}'`))

/** To every other window whose kind takes the channel. */
export const tellWindows: DataSync['send'] = async (channel, data) =>
  globalThis.korvane?.dataSync.send(channel, data)

/** A line of the usage statistics. */
export const reportUsage = (event: UsageEvent): void => globalThis.korvane?.uba.reportUbaAnalys(event)

/** Takes away what covers the window while its page starts. */
export const closeLoadingView = (): void => globalThis.korvane?.context.closeLoadingView()

/** A file of the disk. Only what is read of it comes into memory. */
export const openFile = (path: string): Promise<File> => globalThis.korvane.fileOf(path)

/** Where a dropped, pasted or chosen file lies; empty for one that was never on the disk. */
export const pathOnDisk = (file: File): string => globalThis.korvane?.messaging.getPathForFile(file) ?? ''

/** Some commands the page runs itself, and answers at once; the shell's answers come to the callback. */
export const runCommand = ((...request: Parameters<Renderer['cmdAsync']>) =>
  globalThis.renderer.cmdAsync(...request)) as Renderer['cmdAsync']

/** Whatever has no function here; nothing in a page without a shell. */
export const bridge = (): Korvane | undefined => globalThis.korvane

type ShellHandlers = { [Event in ShellEvent]?: (data: ShellEvents[Event]) => unknown } & {
  [Channel in keyof DataSyncContents]?: (data: DataSyncContents[Channel]) => unknown
} & {
  [Channel in Exclude<keyof PageMessages, ShellEvent>]?: (...values: PageMessages[Channel]) => unknown
}
type Handler = (...values: unknown[]) => unknown

function hear(name: string, run: Handler): () => void {
  const { korvane, renderer } = globalThis
  if (dataSyncChannels.includes(name)) return korvane.dataSync.receive(name as keyof DataSyncContents, run)
  const listener = (_event: unknown, ...values: unknown[]) => void run(...values)
  if (isShellEvent(name)) {
    renderer.subscribeEvent(name, listener)
    return () => renderer.unSubscribeEvent(name, listener)
  }
  const { messaging } = korvane
  messaging.on(name as keyof PageMessages, listener)
  return () => messaging.removeListener(name as keyof PageMessages, listener)
}

/** Hears what the shell and other windows tell the page. What it returns ends that. */
export function hearShell(handlers: ShellHandlers): () => void {
  if (!hasShell()) return () => {}
  const ends = Object.entries(handlers).map(([name, run]) => hear(name, run as Handler))
  return () => ends.forEach(end => end())
}
