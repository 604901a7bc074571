import { pictureAddress } from '#common/pictureAddress'
import { manyPixels } from '#constant/photographs'

/** All larger pictures of the page together. The shell makes others' smaller, but for those that have no address. */
let mostPixels = 80_000_000

/** In a window for the one picture that the user has opened: cameras make them as large as this. */
export const bearPhotographs = () => void (mostPixels = 250_000_000)

const pixelsOf = ({ naturalWidth, naturalHeight }: HTMLImageElement) => {
  const pixels = naturalWidth * naturalHeight
  return pixels > manyPixels ? pixels : 0
}

/** Whether the page bears it beside those that it shows. */
export function hasRoomFor(picture: HTMLImageElement): boolean {
  if (!pixelsOf(picture)) return true
  const shown = new Set([...document.querySelectorAll('img'), picture])
  return [...shown].reduce((sum, each) => sum + pixelsOf(each), 0) <= mostPixels
}

/** Whatever is set as the address of such elements is looked at first. */
function guardAddress(prototype: HTMLElement, name: string) {
  const given = Object.getOwnPropertyDescriptor(prototype, name)!
  Object.defineProperty(prototype, name, {
    ...given,
    set(this: HTMLElement, address: unknown) {
      given.set!.call(this, pictureAddress(String(address)))
    },
  })
}

/** All pictures and films of a page go through here: what others send may be any address, and behind it anything. */
export function guardPictures(): void {
  guardAddress(HTMLImageElement.prototype, 'src')
  guardAddress(HTMLMediaElement.prototype, 'src')
  /** Its size is known before it is unpacked to be drawn. */
  function look(event: Event) {
    const { target: picture } = event
    if (!(picture instanceof HTMLImageElement) || hasRoomFor(picture)) return
    event.stopPropagation()
    picture.src = ''
  }
  document.addEventListener('load', look, true)
}
