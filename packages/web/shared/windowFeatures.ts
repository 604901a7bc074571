import type { OpenWindowRequest } from '#constant/records'
import { bridge } from '#common/shell'

/** By this mark the asking page knows the opened one again. */
const proxyMark = '__korvaneProxyId='
/** They say what the two pages may know of each other, and nothing about a window. */
const relations = ['noopener', 'noreferrer']

/** What the page wants of the window: its size and place. */
export const normalizeFeatures = (features = '') =>
  features
    .split(',')
    .map(feature => feature.trim())
    .filter(feature => feature && !feature.startsWith(proxyMark) && !relations.includes(feature))
    .join(',')

/** Nothing in the address counts: a link of others may say anything there, and is opened without a tie to the page. */
export const proxyIdOf = ({ features = '' }: Pick<OpenWindowRequest, 'features'>) =>
  /__korvaneProxyId=([^,\s]*)/.exec(features)?.[1] || undefined

interface Asked {
  url: string
  proxyId?: string
  sourceWebContentsId?: number
}

/** The page that has asked for the window hears which page that shows; without one, that it gets none. */
export function answerAsker({ url, proxyId, sourceWebContentsId }: Asked, webContentsId?: number): void {
  const opened = { url, proxyId, webContentsId, sourceWebContentsId }
  if (sourceWebContentsId) bridge()?.sendTo(sourceWebContentsId, 'browser.windowOpened', opened)
}
