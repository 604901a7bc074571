import { pictureAddress } from '#common/pictureAddress'

/** A file of some KB can have any number. Those of a larger picture the browser unpacks while the page waits. */
const manyPixels = 30_000_000
/** All larger pictures of the page together. */
let mostPixels = 80_000_000

/** In a window for the one picture that the user has opened: cameras make them as large as this. */
export const bearPhotographs = () => void (mostPixels = 250_000_000)

const pixelsOf = ({ naturalWidth, naturalHeight }: HTMLImageElement) => {
  const pixels = naturalWidth * naturalHeight
  return pixels > manyPixels ? pixels : 0
}

/** All pictures of a page go through here: what others send may be any address, and behind it anything. */
export function guardPictures(): void {
  const { prototype } = HTMLImageElement
  const src = Object.getOwnPropertyDescriptor(prototype, 'src')!
  Object.defineProperty(prototype, 'src', {
    ...src,
    set(this: HTMLImageElement, address: unknown) {
      src.set!.call(this, pictureAddress(String(address)))
    },
  })
  /** Its size is known before it is unpacked to be drawn. */
  function look(event: Event) {
    const { target: picture } = event
    if (!(picture instanceof HTMLImageElement) || !pixelsOf(picture)) return
    if ([...document.images].reduce((sum, shown) => sum + pixelsOf(shown), 0) <= mostPixels) return
    event.stopPropagation()
    picture.src = ''
  }
  document.addEventListener('load', look, true)
}
