/*
 * Does in the main window what the picture preview asks for: taking over edited pictures,
 * forwarding, downloading, saving to the library and collecting. Requests arrive as untyped data
 * and are narrowed with `fieldsOf` and `textOf` before use. Saving and collecting both look up the
 * picture's message in the cache by the picture's id, and behave differently when it is not there.
 * Results that the preview has to show go back to it through `answerPreview`.
 */
import { $eventbus } from '#common/eventbus'
import { type Fields, fieldsOf, textOf } from '#common/json'
import { lang } from '#common/language'
import { pageActions } from '#common/pageActions'
import { askShell } from '#common/shell'
import { vuexBridge } from '#common/vuexBridge'
import { isError, serviceApi } from '#http'
import { KWIMCache } from '#im/cache'
import { Toast } from '#web/base'
import { launchSelectMembers } from '#web/shared/forwarding/forwardCopies'
import { buildCollectionPayload } from '#web/shared/collectionPayload'

/** What the window that shows pictures asks of the main one. */

const picture = 8
const savedMessage = 170

/**
 * One event carries both kinds of answer: a text to show as `message`, a finished forward as
 * `isForwarded`.
 */
const answerPreview = (body: { message?: string; isForwarded?: true }) =>
  askShell('emit-sub', { event: 'renders-msg-tranlate-callInfo', data: { body } })
const tellPreview = (message: string) => answerPreview({ message })

const tellDone = (text: string) =>
  Toast({ message: lang(text), position: 'top', type: 'success', duration: 3000 })

/**
 * The keys are the values of `type` that `onImageData` accepts, so a new kind of request needs
 * only an entry here.
 */
const imageActions: Record<string, (request: Fields) => unknown> = {
  copyCanvas({ image }) {
    $eventbus.$emit('pictureEditFinished', image as { imageId: string; path: string })
    tellDone('已复制到粘贴板')
  },
  downloadSuccess: () => tellDone('下载完成'),
  forward: request =>
    launchSelectMembers(request, () => {
      // Only a picture that came as base64 content is reported back; after forwarding any other
      // the preview hears nothing.
      if (fieldsOf(request.content).base64) void answerPreview({ isForwarded: true })
    }),
}

export async function onImageData(data: unknown) {
  const request = fieldsOf(data)
  await askShell('win-focus')
  const type = textOf(request.type)
  // `hasOwn` keeps a type such as "toString" from reaching a method that every object inherits. An
  // unknown type does nothing beyond bringing the window to the front.
  if (Object.hasOwn(imageActions, type)) await imageActions[type]?.(request)
}

export async function downloadImage(data: unknown) {
  const { fileInfo, code, isSaveAs } = fieldsOf(fieldsOf(data).body)
  const options = { fileInfo: fieldsOf(fileInfo), contentType: picture, isSaveAs: Boolean(isSaveAs) }
  const file = await pageActions.downloadIMFile(options)
  // Without a file, or with another `code`, the preview gets no text.
  if (file && code === 'pic') await tellPreview(file.suffixFileName + lang('下载成功'))
}

const messageOf = (image: Fields) => KWIMCache.getMessageManager().get(textOf(image.id))
type CachedMessage = NonNullable<ReturnType<typeof messageOf>>

/**
 * The roster's entry goes first; `from` stands in only when that is null or undefined.
 */
const senderOf = ({ fromRoster, from }: CachedMessage) => fromRoster ?? from

/** Pictures beside a text are saved by themselves, all others as their message says. */
export async function saveImageToLibrary(data: unknown) {
  const { imgObj, entityType } = fieldsOf(data)
  const file = fieldsOf(imgObj)
  await askShell('win-focus')
  const message = messageOf(file)
  // A picture whose message is not cached is still saved, but as a bare file without group or
  // entity type.
  if (!message) return pageActions.saveToLibrary({ file })
  const isPart = message.reply || message.data.extend?.extend_type === 'imageTextMessage'
  const groupId = senderOf(message)?.id
  await pageActions.saveToLibrary({ entityType, groupId, ...(isPart ? { file } : { message }) })
}

/** What the picture stands in: of an answer, the message that it quotes. */
function savedPart(message: CachedMessage) {
  const sender = senderOf(message)
  if (!message.reply) return { message, sender }
  const { id, from, content, contentType, dateline } = message.reply
  const data = { id, contentType, dateline, content: content.content }
  // Gives the quote the shape of a message. The reply holds no type or opposite of its own, so
  // both come from the answer around it.
  const quoted = { id, data, type: message.type, opposite: { id: sender?.id } }
  return { message: quoted, sender: from ?? sender }
}

async function addFavourite(image: Fields) {
  const found = messageOf(image)
  // Failure is returned as a text, not thrown, so `collectImage` can tell the preview the outcome
  // in one way.
  if (!found) return lang('收藏失败')
  const { message, sender } = savedPart(found)
  const payload = buildCollectionPayload(message, image)
  // Spread last into the record below, so its fields win over those of the same name.
  const record = {
    favMid: sender?.id,
    objType: savedMessage,
    objId: message.id,
    favName: sender?.name,
    favAvatar: sender?.getPhotoUrl(),
    memberId: vuexBridge.getLogonUser()?.member_id,
    ...payload,
  }
  const reply = await serviceApi.collection.addCollections(
    record as Parameters<typeof serviceApi.collection.addCollections>[0],
  )
  return isError(reply) ? reply.response.message : lang('收藏成功')
}

export const collectImage = async (data: unknown) =>
  tellPreview(await addFavourite(fieldsOf(fieldsOf(data).imgObj)))
