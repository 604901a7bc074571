import type { Size } from '#constant/records'
import { askShell } from '#common/shell'
import { inWindow } from '#web/base'
import { pictureRoom } from './windowSize'

/** Title, sender and the bar below. */
const barsHeight = 115

/** The part of the display that windows may cover. `screen` tells its place, too. */
function workArea() {
  const { availWidth: width, availHeight: height } = screen
  const { availLeft: x = 0, availTop: y = 0 } = screen as Screen & { availLeft?: number; availTop?: number }
  return { x, y, width, height }
}

/** The kind of window gets no narrower. */
const leastWidth = 800

let placed: Promise<unknown> = Promise.resolve()
/** Whoever changes the window waits for that. */
export const windowPlaced = () => placed.catch(() => {})

/** Brings the window up in the middle of its display, as large as the picture wants it. */
export const showWindowFor = (picture: Partial<Size>) => (placed = place(picture))

async function place(picture: Partial<Size>) {
  const area = workArea()
  const room = pictureRoom(picture, area)
  const size = { width: Math.max(room.width, leastWidth), height: room.height + inWindow(barsHeight) }
  const x = area.x + Math.round((area.width - size.width) / 2)
  const y = area.y + Math.max(0, Math.round((area.height - size.height) / 2))
  await askShell('win-unmaximize')
  await askShell('win-setResizable', { enable: true })
  await askShell('win-setBounds', { options: { x, y, ...size } })
  await askShell('win-show-compensate')
  await askShell('win-focus')
}

/** Makes room for a panel at the right, or takes it back. A window that fills the screen keeps its size. */
export async function widenWindow(length: number) {
  if (await askShell('win-isMaximized')) return
  const { x, y, width, height } = await askShell('win-getBounds')
  const wider = width + inWindow(length)
  const area = workArea()
  const left = length > 0 ? Math.min(x, area.x + area.width - wider) : x
  await askShell('win-setBounds', { options: { x: Math.max(left, area.x), y, width: wider, height } })
}
