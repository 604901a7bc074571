import { dragAddress } from '#common/dragAddress'
import { pageFlags } from '#common/pageFlags'
import type { PictureRecord } from './pictureRecord'

function end() {
  pageFlags.isDomDragging = false
  removeEventListener('blur', end)
}

/** A picture that is dragged out of the window becomes a file there. */
export const pictureDrag = {
  start(
    { dataTransfer }: DragEvent,
    id: string,
    { path, name }: Pick<PictureRecord, 'path' | 'name'>,
    address: string,
  ) {
    pageFlags.isDomDragging = true
    addEventListener('blur', end, { once: true })
    const fileName = name || path.split('/').at(-1) || String(Date.now())
    const url = `${address}${address.includes('?') ? '&' : '?'}DRAG=PC`
    dataTransfer?.setData('text', id)
    dataTransfer?.setData('DownloadURL', dragAddress(fileName, url))
  },
  end,
}
