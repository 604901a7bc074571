import type { Core } from '#runtime/core'
import type { Images, Size } from '#runtime/types'

/** Drawn by some own page. */
export const createImages = ({ windows }: Core): Images => ({
  size: async picture => (await (await windows.anyPage()).askPage('pictureSize', picture)) as Size,
  convert: async (picture, to) =>
    (await (await windows.anyPage()).askPage('convertPicture', picture, to)) as Uint8Array,
})
