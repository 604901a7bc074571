import { spawn } from 'node:child_process'
import { loadCapture } from '#runtime/desktop/capture'
import { hostHere } from '#runtime/desktop/host/hostHere'
import type { PixelDisplay } from '#runtime/desktop/windows/displays'

async function displays(): Promise<PixelDisplay[]> {
  const { Monitor } = await loadCapture()
  return Monitor.all().map(monitor => {
    const bounds = { x: monitor.x(), y: monitor.y(), width: monitor.width(), height: monitor.height() }
    return { bounds, workArea: bounds, scale: monitor.scaleFactor(), primary: monitor.isPrimary() }
  })
}

/** As the system's own windows open it; it takes the rest of the line for the address or the path. */
const open = (target: string) => ['rundll32.exe', `url.dll,FileProtocolHandler ${target}`] as const

function start({ target, words }: { target: string; words?: string }) {
  const [program, line] = words ? [target, words] : open(target)
  return new Promise<void>((done, failed) => {
    const child = spawn(program, [line], { windowsVerbatimArguments: true, stdio: 'ignore' })
    child.once('spawn', done).once('error', failed)
  })
}

/** What Node does by itself where the computer allows no PowerShell: enough for windows, links and files. */
export const startPlainHost = () =>
  hostHere({
    displays,
    start,
    cursor: () => ({ x: 0, y: 0 }),
    folders: () => ({ downloads: '', desktop: '', documents: '' }),
    idleTime: () => 0,
    isOnBattery: () => false,
    keepAwake: () => {},
    usage: () => [],
  })
