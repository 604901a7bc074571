import { logger } from '#common/logger'
import { type Korvane } from '#preload/bridge'

interface DefaultSize {
  defaultWidth?: number
  defaultHeight?: number
}

interface Zoom extends DefaultSize {
  /** Nothing and '' count as 1. */
  zoomFactor?: number | string
}

type Bridge = Pick<Korvane, 'invoke'>

let isFirst = true

/** A window that the user cannot resize grows with its page, the first time. */
async function fitWindow(zoom: number, { defaultWidth, defaultHeight }: DefaultSize, { invoke }: Bridge) {
  if (!isFirst || !defaultWidth || !defaultHeight) return
  isFirst = false
  if (await invoke('win-isResizable')) return
  const size = { width: Math.round(defaultWidth * zoom), height: Math.round(defaultHeight * zoom) }
  await invoke('win-setBounds', { options: size })
}

/** Shows the page larger or smaller. Without a shell it stays as it is. */
export async function applyZoomFactor(
  { zoomFactor, ...size }: Zoom,
  korvane: Bridge | undefined = globalThis.korvane,
) {
  if (!korvane) return
  const zoom = Number(zoomFactor) || 1
  try {
    await korvane.invoke('browser.zoomFactor', null, { zoomFactor: zoom })
    await fitWindow(zoom, size, korvane)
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
