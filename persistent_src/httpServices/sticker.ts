import { vuexBridge } from '#common/vuexBridge'
import { call } from './call'

/** A picture that is sent in place of words. */
export interface StickerRecord {
  id: string
  name: string
  description?: string
  /** It stands still; the other one may move. */
  thumbImage: string
  originImage?: string
  path?: string
  size?: number
  type?: string
  albumId?: string
  /** Known once the picture has loaded. */
  width?: number
  height?: number
}

export interface StickerAlbum {
  albumId: string
  name?: string
  thumbImage?: string
}

export interface AlbumInfo {
  albumId: string
  emoticonList?: StickerRecord[]
}

const root = '/sorrel-ec-minor/rest/v1/client/emoticon'
/** The portal has them for every tenant. */
const settings = { notMultiple: true }

const user = () => encodeURIComponent(vuexBridge.getLogonUser()?.member_id ?? '')
const session = () => ({ access_token: vuexBridge.getLogonUser()?.token })

export const sticker = {
  getAvailableAlbums: () =>
    call.get<{ emoticonAlbumList?: StickerAlbum[] }>(
      `${root}/album/${user()}/list/available`,
      session(),
      settings,
    ),
  getAlbumInfo: (albumId: string) =>
    call.get<AlbumInfo>(
      `${root}/album/${user()}/${encodeURIComponent(albumId)}/info`,
      { language: vuexBridge.getLanguage().alias, ...session() },
      settings,
    ),
  getFavoriteStickers: () =>
    call.get<StickerRecord[]>(`${root}/collection/${user()}/list`, session(), settings),
  addFavoriteSticker: (stickerId: string) =>
    call.post<StickerRecord>(
      `${root}/collection/${user()}/${encodeURIComponent(stickerId)}`,
      {},
      { ...settings, params: session() },
    ),
}
