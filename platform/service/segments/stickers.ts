/*
 * Offers one album of stickers from a fixed table and lets members collect some of them. Names and
 * picture addresses are made for each request, in the reader's language; a member's records keep
 * only sticker ids, which are matched with the table when the collection is read.
 */
import type { Call } from '../http/call'
import { Refusal } from '../http/reply'
import { type Routes, portal } from '../http/routes'
import { translatorFor } from '../pages/language'

/**
 * The icon is both the sticker's id and the name of its drawing under `/static/stickers`. If one
 * is renamed, collected stickers with the old name drop out of the collection.
 */
const stickers: [icon: string, name: string][] = [
  ['mood-smile', '微笑'],
  ['mood-happy', '开心'],
  ['mood-crazy-happy', '大笑'],
  ['mood-wink', '眨眼'],
  ['mood-heart', '喜欢'],
  ['mood-cry', '大哭'],
  ['mood-sad', '难过'],
  ['mood-surprised', '惊讶'],
  ['thumb-up', '赞'],
  ['confetti', '庆祝'],
  ['coffee', '喝咖啡'],
  ['rocket', '冲'],
]
const albumId = 'daily'

const sticker = (call: Call, [icon, source]: [string, string]) => {
  const name = translatorFor(call)(source)
  const image = `${call.backend.url}/static/stickers/${icon}.svg`
  return { id: icon, name, description: name, thumbImage: image, originImage: image, path: image, size: 800 }
}

const all = (call: Call) => stickers.map(entry => sticker(call, entry))

/**
 * The member in the path must be the one signed in. Path parameters are text, so the number is
 * converted before comparing.
 */
function own(call: Call) {
  if (call.params.me !== String(call.member)) throw new Refusal(403, '没有权限')
}

const routes: Routes = {
  'GET /rest/v1/client/emoticon/album/:me/list/available': call => {
    own(call)
    const thumbImage = all(call)[0]?.thumbImage
    return { emoticonAlbumList: [{ albumId, name: translatorFor(call)('日常'), thumbImage }] }
  },
  'GET /rest/v1/client/emoticon/album/:me/:album/info': call => {
    own(call)
    return { albumId, emoticonList: all(call) }
  },
  'GET /rest/v1/client/emoticon/collection/:me/list': call => {
    own(call)
    // The set folds repeated entries, as adding does not look for an earlier one. The result has
    // the album's order, not that of collecting.
    const kept = new Set(call.backend.records.list(call.member, 'sticker').map(({ stickerId }) => stickerId))
    return all(call).filter(({ id }) => kept.has(id))
  },
  'POST /rest/v1/client/emoticon/collection/:me/:sticker': call => {
    own(call)
    const found = all(call).find(({ id }) => id === call.params.sticker)
    if (!found) throw new Refusal(404, '表情不存在')
    call.backend.records.add(call.member, 'sticker', { stickerId: found.id })
    return found
  },
}

/** Sticker albums. */
export const minor = portal('/sorrel-ec-minor', routes)
