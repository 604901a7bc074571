export interface ClipCallbacks {
  start?: () => void
  /** It was heard to its end, was stopped, or could not be played. */
  ended?: () => void
}

let playing: { clip: HTMLAudioElement; ended?: () => void } | undefined

function stopAudio(): void {
  if (!playing) return
  const { clip, ended } = playing
  playing = undefined
  clip.pause()
  ended?.()
}

/** Plays one clip at a time: the next one stops it, and so does a video. Each hears of its end once, before the next begins. */
export const singleAudioPlayer = {
  playAudio(url: string, { start, ended }: ClipCallbacks = {}): void {
    stopAudio()
    const clip = Object.assign(new Audio(), { src: url })
    playing = { clip, ended }
    const end = () => {
      if (playing?.clip === clip) stopAudio()
    }
    clip.addEventListener('ended', end)
    start?.()
    clip.play().catch(end)
  },
  stopAudio,
}
