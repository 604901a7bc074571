import { type KeptImage, picturesFromKept, picturesToKept } from '#common/chatUploads'
import { ownRecords } from '#common/sealedRecords'
import { KWIMCache } from '#im/cache'
import { useUserStore } from '#web/base'
import type { ComposerDraft, ComposerImage, OpenConversation } from '#web/message/writing/records'

type Place = Pick<OpenConversation, 'id' | 'type'>

export interface KeptDraft extends Omit<ComposerDraft, 'imageMap' | 'reply'> {
  type: string
  images: Record<string, Omit<ComposerImage, 'file'> & KeptImage>
  replyId?: string
  /** The user has taken its conversation off the list since. */
  isUnlisted?: boolean
}

const owner = () => KWIMCache.chat.getJIDUtil().getNode(useUserStore().userInfo.member_id ?? '')

/** Writes down what a conversation has not been sent, for the time after a restart. Nothing is left of an empty text. */
export async function keepDraft(
  { id, type }: Place,
  draft?: ComposerDraft,
  isUnlisted = false,
): Promise<void> {
  if (!draft) return ownRecords.remove('draft', owner(), id)
  const { imageMap = {}, reply, atUser, ...text } = draft
  const images = picturesToKept(imageMap)
  const kept: KeptDraft = {
    ...text,
    type,
    images,
    replyId: reply?.id,
    isUnlisted,
    ...(atUser && { atUser: { ...atUser } }),
  }
  await ownRecords.put('draft', owner(), id, kept)
}

/** The message that a text answers, which may have been let go of. */
export async function readReply(id?: string) {
  if (!id) return
  const messages = KWIMCache.getMessageManager()
  const stored = async () => (await KWIMCache.database.message.getMessageByIds({ ids: [id] }))?.[0]
  return messages.get(id) ?? messages.parseDBmessage(await stored(), { isJustCache: true })
}

/** What was written before the client ended. */
export async function readKeptDrafts(): Promise<(Place & { draft: ComposerDraft; isUnlisted: boolean })[]> {
  const kept = await ownRecords.all<KeptDraft>('draft', owner())
  return Promise.all(
    [...kept].map(async ([id, { type, images, replyId, isUnlisted = false, ...text }]) => {
      const reply = await readReply(replyId).catch(() => undefined)
      return { id, type, isUnlisted, draft: { ...text, imageMap: picturesFromKept(images), reply } }
    }),
  )
}
