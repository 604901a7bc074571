import { getThumbUrl } from '#common/messageText'
import { KWIMCache } from '#im/cache'

/** The small version of a picture, as the service makes it. */
export const thumbnailOf = (path: string) =>
  getThumbUrl(path, (file, mediaType) => KWIMCache.chat.getFileUrl(file, mediaType)) ?? ''

/** The picture itself. */
export const originalOf = (path: string) => KWIMCache.chat.getFileUrl(path, 1) ?? ''

/** Makes the address a new one, so that the picture is fetched again. */
export const appendReloadParam = (address: string, version = 0) =>
  address && version && !address.startsWith('data:')
    ? `${address}${address.includes('?') ? '&' : '?'}reload=${version}`
    : address

interface PictureSource {
  path?: string
  /** Still on its way: the picture lies on this computer. */
  isTemped?: boolean
  isThumbSrcError?: boolean
  reloadVersion?: number
}

export function buildPictureSrc({ path = '', isTemped, isThumbSrcError, reloadVersion }: PictureSource) {
  if (!path) return path
  return isTemped || isThumbSrcError ? appendReloadParam(originalOf(path), reloadVersion) : thumbnailOf(path)
}
