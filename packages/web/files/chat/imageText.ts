/*
 * Sends a message that mixes texts and pictures: it shows the message at once, stores the pictures
 * with the service side by side, and sends the whole when none is left over. The draft is the
 * shared state: each stored picture overwrites its view's data address with what the service gave,
 * so whatever is still local is what another attempt has to upload. A draft stays in waiting until
 * its message was sent; a kept copy serves when that map does not have it.
 */
import {
  type ImageTextDraft,
  type ImageTextView,
  type KeptImage,
  picturesFromKept,
  picturesToKept,
} from '#common/chatUploads'
import { $eventbus } from '#common/eventbus'
import { lang } from '#common/language'
import { logger } from '#common/logger'
import { KWIMCache } from '#im/cache'
import type { IMMessage } from '#im/cache/messages/message'
import { timeBelow } from '#im/cache/messages/writingOrder'
import { CHAT_TYPE, type ChatType, MESSAGE_CONTENT_TYPE } from '#im/client'
import { Toast, base64toFile } from '#web/base'
import { keepUpload, keptUpload } from './keptUploads'
import { storePicture } from './pictures'
import { markFailed, markUnreadable } from './uploadState'

/** Messages of texts and pictures that are not sent yet, by their ids. Pictures that arrived stay uploaded. */
const waiting = new Map<string, ImageTextDraft>()

const isLocal = (view: ImageTextView) => view.type === 'imageView' && view.data.path.startsWith('data:image')

/**
 * Built anew for the shown message and for the sent one, since the paths in the views change in
 * between.
 */
function extendOf({ views, replyId, replyMessage }: ImageTextDraft): Record<string, unknown> {
  const extend = { extend_type: 'imageTextMessage', customData: JSON.stringify({ views }) }
  if (!replyId) return extend
  const quote = { replyId, replyMessage: replyMessage as IMMessage | undefined, extend }
  return KWIMCache.getMessageManager().getReplyExtend(quote) ?? extend
}

function show(draft: ImageTextDraft) {
  const { msgId: id, to, content } = draft
  const type = draft.type as ChatType
  const me = KWIMCache.chat.getUserID()
  const parties = type === CHAT_TYPE.CHAT ? { from: me, to } : { from: { room: to, roster: me }, to: me }
  KWIMCache.getMessageManager().updateCache({
    id,
    type,
    ...parties,
    sendState: 'uploadStart',
    temped: true,
    data: {
      content,
      contentType: MESSAGE_CONTENT_TYPE.TEXT,
      extend: extendOf(draft),
      dateline: timeBelow(to, KWIMCache.clock.now()),
    },
  })
}

/**
 * The old path is the key into imageMap, so it is read before it is overwritten. When no file can
 * be made the view stays local, and upload then counts the message as failed.
 */
async function storeView(view: ImageTextView, { to, imageMap }: ImageTextDraft) {
  if (view.type !== 'imageView') return
  const { path, name } = view.data
  const file = imageMap[path]?.file ?? base64toFile(path, name)
  if (!file) return
  view.data.path = await storePicture({ ...imageMap[path], file }, to)
}

async function upload(draft: ImageTextDraft) {
  const { msgId, to, spaceId, content, atuser, robotBusiness } = draft
  // allSettled lets the other pictures finish when one fails: of two, one stored and one refused,
  // a retry uploads just the second.
  const stored = await Promise.allSettled(draft.views.filter(isLocal).map(view => storeView(view, draft)))
  // who wrote it may have signed out: it must not leave in the name of the next user
  if (!KWIMCache.getMessageManager().get(msgId)) return
  if (stored.some(({ status }) => status === 'rejected')) Toast(lang('网络异常'))
  // Catches refused uploads and also pictures of which no file could be made, which reject
  // nothing.
  if (draft.views.some(isLocal)) return markFailed(msgId)
  KWIMCache.getMessageManager().sendTextMessage({
    msgId,
    to,
    type: draft.type as ChatType,
    spaceId,
    content,
    atuser,
    robotBusiness,
    extend: JSON.stringify(extendOf(draft)),
    success() {
      waiting.delete(msgId)
    },
  })
}

async function attempt(draft: ImageTextDraft) {
  try {
    await upload(draft)
  } catch (error) {
    logger.error({ message: '发送图文混排消息失败', extra: { messageId: draft.msgId, error } })
    markFailed(draft.msgId)
  }
}

/** What belongs to the conversation as a whole stays out: its records live in this page alone. */
function keep({ msgId, to, type, spaceId, content, views, imageMap, ...draft }: ImageTextDraft) {
  const { replyId, atuser, robotBusiness } = draft
  const images = picturesToKept(imageMap)
  const message = { msgId, to, type, spaceId, content, views, replyId, atuser, robotBusiness }
  keepUpload(msgId, { ...message, imageMap: images })
}

async function readKept(id: string): Promise<ImageTextDraft | undefined> {
  const kept = await keptUpload<ImageTextDraft & { imageMap: Record<string, KeptImage> }>(id)
  return kept && { ...kept, imageMap: picturesFromKept(kept.imageMap) }
}

/** Sends texts and pictures as one message, which is there while the pictures are on their way. */
export async function sendImageTextMessage(given: ImageTextDraft) {
  // the views learn where their pictures lie
  const draft = { ...given, views: structuredClone(given.views) }
  // The message must exist before the attempt, because upload gives up when it finds none under
  // that id.
  show(draft)
  waiting.set(draft.msgId, draft)
  keep(draft)
  $eventbus.$emit('goToLatestMessage', draft.to)
  $eventbus.$emit('cancelReplyMessageContent', draft.to)
  await attempt(draft)
}

export async function retryImageTextMessage(id: string) {
  // The draft in memory comes first, as its views know which pictures have arrived.
  const draft = waiting.get(id) ?? (await readKept(id))
  if (draft) await attempt(draft)
  else markUnreadable(id)
}
