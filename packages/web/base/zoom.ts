import { logger } from '#common/logger'
import { askShell } from '#common/shell'

interface DefaultSize {
  defaultWidth?: number
  defaultHeight?: number
}

interface Zoom extends DefaultSize {
  /** Nothing and '' count as 1. */
  zoomFactor?: number | string
}

let isFirst = true

/** A window that the user cannot resize grows with its page, the first time. */
async function fitWindow(
  zoom: number,
  { defaultWidth, defaultHeight }: DefaultSize,
  invoke: typeof askShell,
) {
  if (!isFirst || !defaultWidth || !defaultHeight) return
  isFirst = false
  if (await invoke('win-isResizable')) return
  const size = { width: Math.round(defaultWidth * zoom), height: Math.round(defaultHeight * zoom) }
  await invoke('win-setBounds', { options: size })
}

/** Shows the page larger or smaller. Without a shell it stays as it is. */
export async function applyZoomFactor({ zoomFactor, ...size }: Zoom, invoke = askShell) {
  const zoom = Number(zoomFactor) || 1
  const { korvane } = globalThis
  if (!korvane) return
  try {
    await invoke('browser.zoomFactor', korvane.browserInfo.webContentsId, { zoomFactor: zoom })
    await fitWindow(zoom, size, invoke)
  } catch (error) {
    logger.error({ message: '设置窗口缩放失败', extra: { zoom, error } })
  }
}

/** For windows beside the main one: they take the client's zoom, and each later change. */
export async function initZoomFactor(size: DefaultSize) {
  const { korvane } = globalThis
  if (!korvane) return
  korvane.dataSync.receive('dataSync.ZoomFactor', ({ zoomFactor }) => void applyZoomFactor({ zoomFactor }))
  const { zoomFactor } = await korvane.context.getContextData()
  await applyZoomFactor({ zoomFactor, ...size })
}
