/** Fetches the pictures of the page again that could not be had: once there is a connection again. */
export function reloadPictures(): void {
  for (const picture of document.images) {
    const isLost = picture.complete && !picture.naturalWidth && /^https?:/.test(picture.src)
    // the browser asks anew for an address that is set, even for the same one
    if (isLost) picture.setAttribute('src', picture.src)
  }
}
