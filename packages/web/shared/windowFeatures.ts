import type { OpenWindowRequest } from '#constant/records'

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

export const proxyIdOf = ({ features = '', url }: Pick<OpenWindowRequest, 'features' | 'url'>) =>
  /__korvaneProxyId=([^,\s]*)/.exec(features)?.[1] ||
  (URL.canParse(url) ? (new URL(url).searchParams.get('__proxyId') ?? undefined) : undefined)
