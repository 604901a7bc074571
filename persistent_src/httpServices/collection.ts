import { call } from './call'
import type { Id, SpaceScope } from './requestParts'
import { isError, isRefused } from './serviceError'

/** Kinds: 1 dynamics, 2 picture, 3 voice, 4 video, 5 link, 6 text, 7 file, 8 merged record, 9 name card, 10 place. */
type CollectionKind = number | string

export interface CollectionRecord {
  id: string
  /** What was saved: for messages, the message's id. */
  objId: string
  objType: number | string
  favType: CollectionKind
  /** Its sender. */
  favMid: string
  favName: string
  favAvatar: string
  /** Who saved it. */
  memberId: Id
  content: string
  /** The saved message as JSON text. */
  extra: string
  created: number
}

const picture = '2'
const voice = '3'
const hasNoText = (kind: CollectionKind) => [picture, voice].includes(String(kind))

const newest = { pageSize: 15, pageNum: 1 }

export const collection = {
  async addCollections({
    favMid,
    favType,
    content,
    objId,
    objType,
    extra,
    memberId,
    favName,
    favAvatar,
    qzId,
  }: SpaceScope & Omit<CollectionRecord, 'id' | 'created'>) {
    const reply = await call.post(
      '/sorrel-ec-link/favorite/pc/add',
      {
        favMid,
        favType,
        content: hasNoText(favType) ? '' : content,
        objId,
        objType,
        extra,
        memberId,
        favName,
        favAvatar,
      },
      { qzId },
    )
    if (!isError(reply) || isRefused(reply)) return reply
    // the answer alone may have been lost: saved again, it would be there twice
    const list = await collection.getCollections({ qzId, favType, ...newest })
    return !isError(list) && list?.some(saved => saved.objId === objId) ? {} : reply
  },

  getCollections: ({
    qzId,
    pageSize,
    pageNum,
    favType,
    keyword,
  }: SpaceScope & { pageSize: number; pageNum: number; favType?: CollectionKind; keyword?: string }) =>
    call.post<CollectionRecord[]>(
      '/sorrel-ec-link/favorite/pc/list',
      { pageSize, pageNum, favType, keyword },
      { qzId },
    ),

  deleteCollections: ({ favId, qzId }: SpaceScope & { favId: string }) =>
    call.post('/sorrel-ec-link/favorite/pc/del', { favId }, { qzId }),
}
