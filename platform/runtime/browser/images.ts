import { manyPixels, pixelsOf } from '#constant/photographs'
import type { Core } from '#runtime/core'
import type { Images, Size } from '#runtime/types'

const pngHead = Buffer.from('\x89PNG\r\n\x1a\n', 'latin1')
const isPng = (picture: Uint8Array) => pngHead.equals(picture.subarray(0, pngHead.length))

/** As the page that draws it tells it from others. */
const isMarkup = ([first]: Uint8Array) => first === 0x3c || first === 0xef

/** Drawn by some own page, except for what already is as it should be: a photograph takes seconds. */
export function createImages({ windows, drawings, requests }: Core): Images {
  async function ask(task: string, picture: Uint8Array, ...more: object[]) {
    const bearable = await drawings.bearable(isMarkup(picture) ? 'svg' : '', picture)
    if (bearable === undefined) throw new Error('no page can draw this picture')
    return (await windows.anyPage()).askPage(task, Buffer.from(bearable), ...more)
  }
  return {
    size: async picture => (await ask('pictureSize', picture)) as Size,
    load: address => requests.loadPicture(address),
    async convert(picture, to) {
      const { width, height, type = 'png' } = to
      const isWhole = type === 'png' && !width && !height
      if (isWhole && isPng(picture)) return picture
      if (isWhole && (pixelsOf(picture) ?? 0) > manyPixels) return drawings.whole(picture)
      return (await ask('convertPicture', picture, to)) as Uint8Array
    },
  }
}
