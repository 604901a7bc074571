/*
 * Builds an expression message from a sticker record and hands it to the message manager, which
 * reports success back through onSent with the conversation's id.
 */
import { vuexBridge } from '#common/vuexBridge'
import type { StickerRecord } from '#http/sticker'
import { KWIMCache } from '#im/cache'
import type { ChatType } from '#im/client'
import { onSent } from '../sending/deliver'

const ownTabs = ['default', 'favorite']

/** Sends a sticker as a picture that the service has already. */
export function sendSticker(sticker: StickerRecord, { id: to, type }: { id: string; type: string }) {
  const { id: stickerId, name: stickerName, path: attachId, albumId = '' } = sticker
  const { size, type: kind, width, height } = sticker
  // The thumbnail steps in when the original is missing or empty; a path ending in /c1.gif gives
  // the name c1.gif.
  const path = sticker.originImage || sticker.thumbImage
  // A sticker without an album id does not count as a favourite.
  const isFavSticker = ownTabs.includes(albumId)
  KWIMCache.getMessageManager().sendExpressionMessage({
    contentData: {
      stickerName,
      attachId,
      albumId: isFavSticker ? '' : albumId,
      name: path.split('/').at(-1),
      path,
      size,
      type: kind,
      width,
      height,
      stickerId,
      isFavSticker,
    },
    // Each call makes a new message id.
    chatInfo: () => ({
      to,
      type: type as ChatType,
      messageId: crypto.randomUUID(),
      spaceId: vuexBridge.getLogonUser()?.qz_id,
    }),
    success: () => onSent(to),
  })
}
