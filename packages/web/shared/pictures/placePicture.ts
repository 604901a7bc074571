interface Size {
  width: number
  height: number
}

/** How a picture lies in a frame, in whole pixels. What stands out of the frame is cut off on both sides. */
export interface Placement extends Size {
  left: number
  top: number
}

/** Wide pictures take the frame's height, small ones keep theirs; tall ones take the width. */
export function placePicture(picture: Size, frameWidth: number, scale: number): Placement {
  const frameHeight = frameWidth / scale
  const ratio = picture.width / picture.height
  const isWide = ratio >= scale
  const height = isWide ? Math.min(frameHeight, picture.height) : frameWidth / ratio
  const width = isWide ? height * ratio : frameWidth
  return {
    width: Math.round(width),
    height: Math.round(height),
    left: isWide ? Math.round((frameWidth - width) / 2) : 0,
    top: isWide ? 0 : Math.round((frameHeight - height) / 2),
  }
}
