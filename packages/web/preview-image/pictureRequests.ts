import { fieldsOf } from '#common/json'
import { lang } from '#common/language'
import { askShell, bridge, hearShell, runCommand } from '#common/shell'
import { Toast } from '#web/base'
import type { PreviewImage } from './imageSet'

/** What the window does with a picture itself, and what it asks of the main one. */

const picture = 8

const tellMain = (request: Record<string, unknown>) =>
  bridge()?.dataSync.sendToMessager('dataSync.imageData', request)

const isInPage = ({ path }: PreviewImage) => path.startsWith('data:')

export const toastCopied = () => Toast({ message: lang('已复制到粘贴板'), type: 'success', position: 'top' })

/** Whether the clipboard has it: a photograph takes a while. */
export async function copyPicture(src: string) {
  const isCopied = await new Promise<boolean>(answer =>
    runCommand('transcoding-getImageDataUrl', {
      src,
      isClipboard: true,
      success: () => answer(true),
      error: () => answer(false),
    }),
  )
  if (!isCopied) Toast({ message: lang('复制失败'), type: 'fail', position: 'top' })
  return isCopied
}

export function copyText(text: string) {
  runCommand('clipboard-writeText', { text })
  toastCopied()
}

let endDownload = () => {}

/** Saves a picture that lies in the page. The user may give up in the dialog: then it was not saved. */
export function savePicture(address: string, saved: () => void) {
  endDownload()
  endDownload = hearShell({
    'browser.download.done'({ state }) {
      endDownload()
      if (state === 'completed') saved()
      else if (state === 'interrupted') Toast({ message: lang('下载失败'), type: 'fail', position: 'top' })
    },
  })
  Object.assign(document.createElement('a'), { href: address, download: `photo${Date.now()}.png` }).click()
}

export function downloadPicture(image: PreviewImage, isSaveAs: boolean) {
  if (isInPage(image)) {
    return savePicture(image.path, () => Toast({ message: lang('下载完成'), type: 'success' }))
  }
  const body = { fileInfo: { ...image, type: image.type || 'jpg' }, code: 'pic', isSaveAs }
  const data = {
    target: 'mainWin',
    origin: 'previewWin',
    type: 'downloadFile',
    router: 'main',
    body,
  } as const
  void askShell('emit-main', { event: 'renders-msg-tranlate-download', data })
}

const forward = (content: Record<string, unknown>) =>
  tellMain({ type: 'forward', content, windowId: bridge()?.browserInfo.windowId })

export const forwardText = (content: string) => forward({ content })
export const forwardDrawn = (base64: string) => forward({ base64 })
export function forwardPicture({ from: _sender, ...image }: PreviewImage) {
  forward({ ...image, path: fieldsOf(image).attachId || image.path, contentType: picture })
}

/** The main window puts it back where it came from, such as the text that is being written. */
export const returnDrawn = (image: PreviewImage) => tellMain({ type: 'copyCanvas', image: { ...image } })
export const tellDownloaded = () => tellMain({ type: 'downloadSuccess' })

export const collectPicture = (image: PreviewImage, entityType: unknown) =>
  bridge()?.dataSync.sendToMessager('dataSync.CollectImage', { entityType, imgObj: { ...image } })

export const storePicture = (image: PreviewImage, entityType: unknown) =>
  bridge()?.dataSync.sendToMessager('dataSync.TransferToLibrary', {
    entityType,
    imgObj: { ...image },
    windowId: bridge()?.browserInfo.windowId,
  })
