import { logger } from '#common/logger'
import { askShell, bridge, hasShell, hearShell } from '#common/shell'

interface Size {
  width: number
  height: number
}

interface Zoom {
  /** Nothing and '' count as 1. */
  zoomFactor?: number | string
  /** Of the window, without zoom. */
  defaultSize?: Size
}

let isFirst = true

/** A window that the user cannot resize grows with its page, the first time. */
async function fitWindow(zoom: number, defaultSize?: Size) {
  if (!isFirst || !defaultSize) return
  isFirst = false
  if (await askShell('win-isResizable')) return
  const size = {
    width: Math.min(Math.round(defaultSize.width * zoom), screen.availWidth),
    height: Math.min(Math.round(defaultSize.height * zoom), screen.availHeight),
  }
  await askShell('win-setBounds', { options: size })
}

/** Shows the page larger or smaller. Without a shell it stays as it is. */
export async function applyZoomFactor({ zoomFactor, defaultSize }: Zoom) {
  if (!hasShell()) return
  const zoom = Number(zoomFactor) || 1
  try {
    await askShell('browser.zoomFactor', null, { zoomFactor: zoom })
    await fitWindow(zoom, defaultSize)
  } catch (error) {
    logger.error({ message: '设置窗口缩放失败', extra: { zoom, error } })
  }
}

/** For windows beside the main one: they take the client's zoom, and each later change. */
export async function initZoomFactor(defaultSize: Size) {
  const client = await bridge()?.context.getContextData()
  if (!client) return
  hearShell({ 'dataSync.ZoomFactor': ({ zoomFactor }) => void applyZoomFactor({ zoomFactor }) })
  const { zoomFactor } = client
  await applyZoomFactor({ zoomFactor, defaultSize })
}
