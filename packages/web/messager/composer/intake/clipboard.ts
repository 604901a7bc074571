import { fromJson, isRecord, recordsOf } from '#common/json'
import { imagesOf, textIn } from '../content'
import { imageMap } from '../imageMap'
import type { EditorOperation } from '../records'
import { mostImages } from './tooManyImages'

/** Texts and pictures of a composer. Any web page can put the same on the clipboard. */
const format = 'application/custom-delta'

const isPicture = (url: unknown): url is string =>
  typeof url === 'string' && (/^data:image\/(?:jpeg|png);base64,/.test(url) || Boolean(imageMap.get(url)))

/** What a composer copied, as far as it can be trusted. Nothing for anything else. */
export function copiedContent(clipboard: DataTransfer): EditorOperation[] {
  const operations = recordsOf(fromJson(clipboard.getData(format))).flatMap(
    ({ insert }): EditorOperation[] => {
      if (typeof insert === 'string') return insert ? [{ insert }] : []
      const image = isRecord(insert) && isRecord(insert.image) ? insert.image : {}
      const { url, imageId } = image
      return isPicture(url) && typeof imageId === 'string' ? [{ insert: { image: { url, imageId } } }] : []
    },
  )
  const allowed = new Set(imagesOf(operations).slice(0, mostImages))
  return operations.filter(({ insert }) => typeof insert === 'string' || allowed.has(insert.image))
}

export function copyContent(clipboard: DataTransfer, selected: readonly EditorOperation[]) {
  clipboard.setData('text/plain', textIn(selected))
  clipboard.setData(format, JSON.stringify(selected))
}
