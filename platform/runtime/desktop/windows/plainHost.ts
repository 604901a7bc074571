import { spawn } from 'node:child_process'
import { loadCapture } from '#runtime/desktop/capture'
import { hostHere } from '#runtime/desktop/host/hostHere'
import type { HostCalls } from '#runtime/desktop/host/protocol'
import type { PixelDisplay } from '#runtime/desktop/windows/displays'
import { isAddress } from '#runtime/desktop/windows/files'
import { readKey, removeValue, writeValue } from '#runtime/desktop/windows/registryTool'

async function displays(): Promise<PixelDisplay[]> {
  const { Monitor } = await loadCapture()
  return Monitor.all().map(monitor => {
    const bounds = { x: monitor.x(), y: monitor.y(), width: monitor.width(), height: monitor.height() }
    return { bounds, workArea: bounds, scale: monitor.scaleFactor(), primary: monitor.isPrimary() }
  })
}

/** The opener of addresses takes the rest of its line for one, and knows no letters beyond ASCII. */
const open = (target: string) =>
  isAddress(target)
    ? (['rundll32.exe', `url.dll,FileProtocolHandler ${new URL(target).href}`] as const)
    : (['explorer.exe', `"${target}"`] as const)

function start({ target, words }: { target: string; words?: string }) {
  const [program, line] = words ? [target, words] : open(target)
  return new Promise<void>((done, failed) => {
    const child = spawn(program, [line], { windowsVerbatimArguments: true, stdio: 'ignore' })
    child.once('spawn', done).once('error', failed)
  })
}

async function readRegistry({ key, name, ofMachine }: HostCalls['readRegistry'][0]) {
  // The tool ends with an error where there is no such key.
  const values = await readKey(`${ofMachine ? 'HKLM' : 'HKCU'}\\${key}`).catch(() => undefined)
  return values?.[name]?.value.toString()
}

async function writeRegistry({ key, name, value }: HostCalls['writeRegistry'][0]) {
  const place = `HKCU\\${key}`
  if (value !== undefined) await writeValue(place, name, value)
  else if ((await readRegistry({ key, name })) !== undefined) await removeValue(place, name)
}

/** What Node does by itself where the computer allows no PowerShell: enough for windows, links, files and the start at the login. */
export const startPlainHost = () =>
  hostHere({
    displays,
    start,
    readRegistry,
    writeRegistry,
    cursor: () => ({ x: 0, y: 0 }),
    folders: () => ({ downloads: '', desktop: '', documents: '' }),
    idleTime: () => 0,
    isOnBattery: () => false,
    keepAwake: () => {},
    usage: () => [],
  })
