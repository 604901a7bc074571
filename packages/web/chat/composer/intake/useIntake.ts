import { hearShell, runCommand } from '#common/shell'
import { onScopeDispose, shallowRef } from 'vue'
import type { FileTarget, LocalFile, UploadFile } from '#common/chatUploads'
import { logger } from '#common/logger'
import { pageActions } from '#common/pageActions'
import {
  base64toFile,
  isAllImageFiles,
  isPageCovered,
  readFileAsDataUrl,
  sourceToFile,
  useBusEvents,
} from '#web/base'
import { copiedContent, copyContent } from '#web/message/writing/clipboard'
import { imagesOf, isEmpty } from '#web/message/writing/content'
import { imageMap } from '#web/message/writing/imageMap'
import type { ComposerImage, EditorOperation, OpenConversation } from '#web/message/writing/records'
import { mostImages, tooManyImages } from '#web/message/writing/tooManyImages'
import { addToDraft } from '../drafts'
import { type ComposerEditor, type Place, isLineStart } from '../editor/composerEditor'
import { insertAt } from '../editor/insertAt'
import { pickChatFiles } from '../files/pickChatFiles'
import { uploadChatFiles } from '../files/uploadChatFiles'
import { vetUploadFiles } from '../files/vetUploadFiles'
import type { Mentions } from '../mentions/useMentions'
import { uploadTarget } from '../sending/deliver'
import { prepareImage } from './prepareImage'

/** Pictures that are being made smaller, on their way into a text. */
interface Arrival {
  put: (image: ComposerImage, place?: Place) => void
  all: Promise<void>
}

/** A paste that has begun. Its files are still to come. */
interface Expected {
  arrival: Arrival
  place: Place
  /** Pictures that were pasted earlier. */
  before: Promise<void>
  end: () => void
}

interface Composer {
  editor: () => ComposerEditor
  conversation: () => OpenConversation
  /** It is shown, and the user may write. */
  isOpen: () => boolean
  mentions: Mentions
}

/** How files and pictures come into the composer, and its pictures onto the clipboard. */
export function useIntake({ editor, conversation, isOpen, mentions }: Composer) {
  /** A paste that held a picture and a text: the user says which one is meant. */
  const multipleClipboard = shallowRef<{ file: LocalFile; text: string }>()

  /** By conversation. */
  const arriving = new Map<string, Arrival>()

  /** A picture has a line of its own. */
  function lineOf(image: ComposerImage): EditorOperation[] {
    imageMap.set(image)
    const { imageId, thumbImg } = image
    return [{ insert: { image: { url: thumbImg.base64, imageId } } }, { insert: '\n' }]
  }

  function insertImage(image: ComposerImage, place?: Place) {
    const start = isLineStart(editor().textBefore(place)) ? [] : [{ insert: '\n' }]
    editor().insert([...start, ...lineOf(image)], { isLate: true, place })
  }

  const hasRoomFor = (count: number) => imagesOf(editor().content()).length + count <= mostImages

  /** One after the other, so that they keep their order. What cannot be read as a picture goes as a file. */
  async function eachImage(
    files: readonly LocalFile[],
    target: FileTarget,
    use: (image: ComposerImage) => unknown,
  ) {
    for (const file of files) {
      const image = await prepareImage(file).catch(() => undefined)
      await editor().wordSpelt()
      if (image) await use(image)
      else void uploadChatFiles([file], target)
    }
  }

  function arrivalIn({ id, type }: Pick<OpenConversation, 'id' | 'type'>): Arrival {
    const arrival = arriving.get(id) ?? {
      all: Promise.resolve(),
      put: (image, place) =>
        conversation().id === id ? insertImage(image, place) : addToDraft({ id, type }, lineOf(image)),
    }
    arriving.set(id, arrival)
    return arrival
  }
  /** The text waits for these, too. */
  function lengthen(id: string, arrival: Arrival, pictures: Promise<void>) {
    const all = pictures.then(
      () => void (arrival.all === all && arriving.get(id) === arrival && arriving.delete(id)),
    )
    return (arrival.all = all)
  }

  /** In the order in which they began. */
  const expected: Expected[] = []
  function onPasteBegins() {
    if (!isOpen()) return
    const { id, type } = conversation()
    const arrival = arrivalIn({ id, type })
    const before = arrival.all
    const place = editor().keepPlace()
    const pasted = new Promise<void>(end => expected.push({ arrival, place, before, end }))
    void lengthen(id, arrival, pasted)
  }

  function arrive(files: readonly LocalFile[], target: FileTarget, paste?: Expected) {
    const { to: id, type } = target
    const arrival = paste?.arrival ?? arrivalIn({ id, type })
    const place = paste?.place ?? (conversation().id === id ? editor().keepPlace() : undefined)
    const pictures = (paste?.before ?? arrival.all).then(() =>
      eachImage(files, target, image => arrival.put(image, place)),
    )
    return paste ? pictures.then(paste.end) : lengthen(id, arrival, pictures)
  }

  /** They go with the text that leaves now, and no longer into the editor. Resolves with the whole. */
  function takeArriving(id: string, content: readonly EditorOperation[]) {
    const arrival = arriving.get(id)
    if (!arrival) return
    arriving.delete(id)
    const pictures: { index: number; line: EditorOperation[] }[] = []
    arrival.put = (image, { index } = { index: 0 }) => void pictures.push({ index, line: lineOf(image) })
    return arrival.all.then(() =>
      pictures
        .toSorted((one, other) => one.index - other.index)
        .reduceRight((whole, { index, line }) => insertAt(whole, index, line), content),
    )
  }

  async function handleFileData(files: readonly LocalFile[], paste?: Expected) {
    const kept = isOpen() ? vetUploadFiles(files) : []
    const target = uploadTarget(conversation())
    if (isAllImageFiles(kept) && hasRoomFor(kept.length)) {
      editor().deleteSelected()
      return arrive(kept, target, paste)
    }
    paste?.end()
    if (!kept.length) return
    if (!isAllImageFiles(kept)) return uploadChatFiles(kept, target)
    if (!isEmpty(editor().content())) return void tooManyImages()
    await eachImage(kept, target, image => pageActions.sendImageMessage({ image, target }))
  }

  async function onSelectFiles(kind: 'image' | 'file') {
    const target = uploadTarget(conversation())
    const chosen = await pickChatFiles(kind)
    if (!chosen.length) return
    const isFile = (file: UploadFile): file is LocalFile => file instanceof File
    if (kind !== 'image' || !chosen.every(isFile)) await uploadChatFiles(chosen, target)
    else if (conversation().id === target.to) await handleFileData(chosen)
    // they were chosen for the chat that the user has left meanwhile
    else if (isAllImageFiles(chosen)) await arrive(chosen, target)
    else await uploadChatFiles(chosen, target)
  }

  function onPaste(event: ClipboardEvent) {
    event.preventDefault()
    const { clipboardData } = event
    if (!clipboardData) return
    const files = [...clipboardData.files]
    const paste = files.length ? expected.shift() : undefined
    const given = clipboardData.getData('text/plain')
    const text = given.trim() || given
    const copied = copiedContent(clipboardData)
    if (isAllImageFiles(files) && text.trim()) multipleClipboard.value = { file: files[0]!, text }
    else if (copied.length) pasteContent(copied)
    else if (files.length) return void handleFileData(files, paste)
    else if (text) editor().insert([{ insert: text }])
    paste?.end()
  }

  function pasteContent(content: EditorOperation[]) {
    if (!hasRoomFor(imagesOf(content).length)) return tooManyImages()
    editor().insert(mentions.adopt(content))
  }

  function onChooseClipboard({ file, text }: { file?: LocalFile; text?: string }) {
    multipleClipboard.value = undefined
    if (file) void handleFileData([file])
    else if (text) editor().insert([{ insert: text }])
  }

  async function copyImage(url: string) {
    const file = imageMap.get(url)?.file
    const src = file instanceof File ? await readFileAsDataUrl(file) : url
    runCommand('transcoding-getImageDataUrl', { isClipboard: true, src })
  }

  function onCopy(event: ClipboardEvent) {
    event.preventDefault()
    const selected = editor().selected()
    if (!selected.length || !event.clipboardData) return
    const [first, ...others] = selected
    if (typeof first!.insert !== 'string' && !others.length) void copyImage(first!.insert.image.url)
    else copyContent(event.clipboardData, selected)
    if (event.type === 'cut' && isOpen()) editor().deleteSelected()
  }

  /** The picture viewer gives back a picture that the user drew on, as a data address. */
  async function onPictureEdited({ imageId, path }: { imageId: string; path: string }) {
    if (!isOpen()) return
    const file = await sourceToFile(path)
    const image = file && (await prepareImage(file, imageId).catch(() => undefined))
    if (!image) return
    const former = editor().replaceImage({ imageId, url: image.thumbImg.base64 })
    if (!former) return
    imageMap.delete(former.url)
    imageMap.set(image)
  }

  /** Taken from another page it is on the clipboard alone: here it would leave unseen with the next text. */
  function onCaptured(picture: unknown) {
    const isSeen = editor().root.isConnected
    const file = Boolean(picture) && isSeen && isOpen() && base64toFile(String(picture))
    if (!file) return
    // a dialog that came meanwhile has the keys
    if (!isPageCovered()) editor().focus()
    void handleFileData([file])
  }

  useBusEvents({
    pictureEditFinished: picture =>
      void onPictureEdited(picture).catch((error: unknown) =>
        logger.error({ message: '替换编辑后的图片失败', extra: { error } }),
      ),
  })
  onScopeDispose(hearShell({ shortCutCaptureFinished: onCaptured }))

  return {
    multipleClipboard,
    onChooseClipboard,
    handleFileData,
    onSelectFiles,
    onPasteBegins,
    onPaste,
    onCopy,
    copyImage,
    insertImage,
    isArriving: (id: string) => arriving.has(id),
    takeArriving,
  }
}
