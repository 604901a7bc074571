import { shallowRef } from 'vue'
import { type Clock, systemClock } from '#common/clock'
import { $eventbus } from '#common/eventbus'
import { logger } from '#common/logger'
import { storage, storageKeyStarts } from '#common/storage'
import { isError, serviceApi } from '#http'
import type { AlbumInfo, StickerAlbum, StickerRecord } from '#http/sticker'
import { KWIMCache } from '#im/cache'

const day = 24 * 60 * 60 * 1000

/** Album → what it holds; "favorite" → the user's own stickers. */
export type ExpressionContent = { favorite?: StickerRecord[] } & Record<
  string,
  AlbumInfo | StickerRecord[] | undefined
>

/** The stickers belong to the tenancy of the message service, whoever signs in. */
function keyOf(start: 'expressions' | 'expressionTabs') {
  const { APP_KEY, ETP_KEY } = KWIMCache.chat.getConfig().MULTI_TENANCY
  return `${storageKeyStarts[start]}.${APP_KEY}.${ETP_KEY}`
}

export const storedAlbums = (): StickerAlbum[] =>
  storage.get<{ emoticonAlbumList?: StickerAlbum[] }>(keyOf('expressionTabs'))?.emoticonAlbumList ?? []

export const storedContent = (): ExpressionContent =>
  storage.get<ExpressionContent>(keyOf('expressions')) ?? {}

export function stickersOf(content: ExpressionContent, tab: string): StickerRecord[] {
  const held = content[tab]
  return (Array.isArray(held) ? held : held?.emoticonList) ?? []
}

type Held = [tab: string, stickers: ExpressionContent[string]]

/** What could not be had now stays as it was. */
function former(tab: string): Held[] {
  const held = storedContent()[tab]
  return held ? [[tab, held]] : []
}

async function loadAlbum(albumId: string): Promise<Held[]> {
  const album = await serviceApi.sticker.getAlbumInfo(albumId)
  if (!isError(album)) return [[album.albumId, album]]
  logger.warn({ message: '查询表情专辑失败', extra: { albumId, err: album } })
  return former(albumId)
}

async function loadFavorites(): Promise<Held[]> {
  const stickers = await serviceApi.sticker.getFavoriteStickers()
  if (!isError(stickers)) return [['favorite', Array.isArray(stickers) ? stickers : []]]
  logger.warn({ message: '查询收藏表情失败', extra: { err: stickers } })
  return former('favorite')
}

/** Fetches the stickers once a day. The panel reads them from the page's storage. */
export function createAlbumLoader(clock: Clock = systemClock) {
  /** Nothing until the service has answered once. */
  const expressionContent = shallowRef<ExpressionContent>()
  let lasRequestTime = 0
  /** What the user has added since the service was asked last. Its answer may not have it. */
  let added: StickerRecord[] = []

  function keep(content: ExpressionContent) {
    storage.set(keyOf('expressions'), content)
    expressionContent.value = content
    $eventbus.$emit('updateFavEmoji')
  }

  async function refresh() {
    if (Math.abs(clock.now() - lasRequestTime) < day) return
    lasRequestTime = clock.now()
    added = []
    const reply = await serviceApi.sticker.getAvailableAlbums()
    if (isError(reply)) {
      logger.warn({ message: '查询表情tab失败', extra: { err: reply } })
      lasRequestTime = 0
      return
    }
    storage.set(keyOf('expressionTabs'), reply)
    const albums = reply.emoticonAlbumList ?? []
    if (!albums.length) return
    const loaded = await Promise.all([...albums.map(({ albumId }) => loadAlbum(albumId)), loadFavorites()])
    const { favorite = [], ...others } = Object.fromEntries(loaded.flat()) as ExpressionContent
    const isMissing = ({ id }: StickerRecord) => !favorite.some(known => known.id === id)
    keep({ ...others, favorite: [...added.filter(isMissing), ...favorite] })
  }

  function addFavorite(sticker: StickerRecord) {
    added = [sticker, ...added]
    const content = expressionContent.value ?? storedContent()
    keep({ ...content, favorite: [sticker, ...(content.favorite ?? [])] })
  }

  return { expressionContent, refresh, addFavorite }
}

/** The page's own: composers come and go. */
export const albumLoader = createAlbumLoader()

/** The stickers that are called exactly so. Favourites are not searched. */
export function findStickers(content: ExpressionContent, keyword: string): StickerRecord[] {
  const word = keyword.toLowerCase()
  if (!word) return []
  return Object.keys(content)
    .filter(albumId => albumId !== 'favorite')
    .flatMap(albumId => stickersOf(content, albumId).map(sticker => ({ ...sticker, albumId })))
    .filter(({ name, description }) => [name, description].some(text => text?.toLowerCase() === word))
}
