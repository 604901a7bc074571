import { fromJson, isRecord, readFields, recordsOf, textOf } from '#common/json'
import { KWIMCache } from '#im/cache'
import { imagesOf, textIn } from './content'
import { imageMap } from './imageMap'
import type { EditorOperation } from './records'
import { mostImages } from './tooManyImages'

/** Texts and pictures of a composer. Any web page can put the same on the clipboard. */
const format = 'application/custom-delta'

const isPicture = (url: string) => /^data:image\/(?:jpeg|png);base64,/.test(url) || Boolean(imageMap.get(url))

/** The address of a stored picture holds the user's token: only its path leaves the client. */
function withoutToken({ insert, attributes }: EditorOperation): EditorOperation {
  if (typeof insert === 'string') return { insert, attributes }
  const { url, imageId } = insert.image
  return { insert: { image: { url: KWIMCache.chat.getFilePath(url), imageId } } }
}

/** What a composer copied, as far as it can be trusted. Nothing for anything else. */
export function copiedContent(clipboard: DataTransfer): EditorOperation[] {
  const operations = recordsOf(fromJson(clipboard.getData(format))).flatMap(
    ({ insert, attributes }): EditorOperation[] => {
      const mention = textOf(readFields(attributes).mention)
      if (typeof insert === 'string')
        return insert ? [{ insert, ...(mention && { attributes: { mention } }) }] : []
      const image = isRecord(insert) && isRecord(insert.image) ? insert.image : {}
      const url = KWIMCache.chat.getFileUrl(textOf(image.url)) ?? ''
      return isPicture(url) ? [{ insert: { image: { url, imageId: textOf(image.imageId) } } }] : []
    },
  )
  const allowed = new Set(imagesOf(operations).slice(0, mostImages))
  return operations.filter(({ insert }) => typeof insert === 'string' || allowed.has(insert.image))
}

export function copyContent(clipboard: DataTransfer, selected: readonly EditorOperation[]) {
  clipboard.setData('text/plain', textIn(selected))
  clipboard.setData(format, JSON.stringify(selected.map(withoutToken)))
}

/** Words and pictures together: another composer takes both, other programs the words. */
export function copyWhole(content: readonly EditorOperation[], event?: Event) {
  const fill = (copying: Event) => {
    copying.preventDefault()
    copying.stopImmediatePropagation()
    const { clipboardData } = copying as ClipboardEvent
    if (clipboardData) copyContent(clipboardData, content)
  }
  if (event?.type === 'copy') return fill(event)
  // only while it copies does the browser take more than one kind
  document.addEventListener('copy', fill, { capture: true, once: true })
  document.execCommand('copy')
  document.removeEventListener('copy', fill, { capture: true })
}
