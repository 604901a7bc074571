import type { Port } from '#runtime/inPage/port'

declare class MediaStreamTrackGenerator extends MediaStreamTrack {
  constructor(options: { kind: 'video' })
  readonly writable: WritableStream<VideoFrame>
}

const pause = 200

/**
 * What a display shows, as a live track. It is made of the desktop's pictures: the browser's own stream would ask the
 * user each time which display is meant.
 */
export async function streamDisplay(port: Port, display: number) {
  const track = new MediaStreamTrackGenerator({ kind: 'video' })
  const frames = track.writable.getWriter()
  const show = async () => {
    const picture = (await port.invoke('runtime:display', display)) as Uint8Array<ArrayBuffer>
    const bitmap = await createImageBitmap(new Blob([picture]))
    await frames.write(new VideoFrame(bitmap, { timestamp: performance.now() * 1000 }))
    bitmap.close()
  }
  const goOn = () => {
    // Writing fails once the track was stopped.
    if (track.readyState === 'live')
      void show().then(
        () => setTimeout(goOn, pause),
        () => track.stop(),
      )
  }
  await show()
  setTimeout(goOn, pause)
  return new MediaStream([track])
}
