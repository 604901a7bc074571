import type { CapturedScreen } from '#constant/channels/desktop'

/** The display as the browser films it: one picture, in the display's own pixels. */
export async function grabDisplay({ screenWidth: width, screenHeight: height }: CapturedScreen) {
  const stream = await navigator.mediaDevices.getDisplayMedia({ video: { width, height }, audio: false })
  try {
    const film = document.createElement('video')
    film.srcObject = stream
    await film.play()
    const canvas = new OffscreenCanvas(width, height)
    canvas.getContext('2d')!.drawImage(film, 0, 0, width, height)
    return await canvas.convertToBlob()
  } finally {
    for (const track of stream.getTracks()) track.stop()
  }
}
