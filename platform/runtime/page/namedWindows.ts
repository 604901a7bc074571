/** By this name the shell finds it in frames, too, which have no line to it. */
const world = globalThis as { sentForm?: { time: number; parts: FormData } }

/**
 * A window that a link or a form names must be none of which this page keeps hold: the browser would stop the page until
 * the shell has looked at the new one, and for ever if that goes elsewhere. Frames of that name are still found.
 */
export function letNamedWindowsGo() {
  const letForm = ({ target, formData }: FormDataEvent) => {
    world.sentForm = { time: performance.timeOrigin + performance.now(), parts: formData }
    if (target instanceof HTMLFormElement) target.relList.add('noopener')
  }
  const letLink = (event: MouseEvent) => {
    const link = event.composedPath().find(part => part instanceof HTMLAnchorElement)
    if (link?.href && (link.target || document.querySelector('base[target]'))) link.relList.add('noopener')
  }
  addEventListener('formdata', letForm, true)
  addEventListener('click', letLink, true)
  addEventListener('auxclick', letLink, true)
}
