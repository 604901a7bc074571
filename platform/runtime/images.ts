import type { Core } from '#runtime/core'
import type { Images, Size } from '#runtime/types'

const pngHead = Buffer.from('\x89PNG\r\n\x1a\n', 'latin1')
const isPng = (picture: Uint8Array) => pngHead.equals(picture.subarray(0, pngHead.length))

/** Drawn by some own page, except for what already is as it should be: a photograph takes seconds. */
export const createImages = ({ windows }: Core): Images => ({
  size: async picture => (await (await windows.anyPage()).askPage('pictureSize', picture)) as Size,
  async convert(picture, to) {
    const { width, height, type = 'png' } = to
    if (type === 'png' && !width && !height && isPng(picture)) return picture
    return (await (await windows.anyPage()).askPage('convertPicture', picture, to)) as Uint8Array
  },
})
