import type { IMMessage } from '#im/cache/messages/message'

const paper = (fill: string) =>
  `data:image/svg+xml,${encodeURIComponent(
    `<svg xmlns="http://www.w3.org/2000/svg" width="120" height="38"><rect x=".5" y=".5" width="119" height="37" rx="8" fill="${fill}" stroke="#d0d4db"/><path d="M14 14h70M14 24h44" stroke="#a3a9b5" stroke-width="4" stroke-linecap="round"/></svg>`,
  )}`

const pictures = new Map<boolean, HTMLImageElement>()

/** A picture is dragged only once it has loaded, so it is made with the press. */
function pictureOf(received: boolean) {
  let picture = pictures.get(received)
  if (!picture) pictures.set(received, (picture = new Image()))
  picture.src ||= paper(received ? '#fff' : '#dbe8fd')
  return picture
}

/** A press beside the text takes the whole message along; one in the text selects it. */
export function prepareDrag(event: MouseEvent, { id, received }: IMMessage) {
  const { target } = event
  if (!(target instanceof HTMLElement) || target.closest('.copy-tag, button')) return
  const picture = pictureOf(received)
  const press = new AbortController()
  const { signal } = press
  const stop = () => {
    target.draggable = false
    press.abort()
  }
  target.draggable = true
  target.addEventListener(
    'dragstart',
    ({ dataTransfer }) => {
      dataTransfer?.setDragImage(picture, picture.width / 2, picture.height / 2)
      dataTransfer?.setData('text', id)
    },
    { signal },
  )
  for (const end of ['dragend', 'mouseup']) document.addEventListener(end, stop, { signal })
}
