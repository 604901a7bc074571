/**
 * Runs it at once, or after the click of the press that is under way. What leaving a field moves would otherwise be
 * gone from under the pointer between press and release, and nothing clicked.
 */
export function afterPress(run: () => void): void {
  if (!document.querySelector(':active')) return run()
  const press = new AbortController()
  const end = () => {
    press.abort()
    setTimeout(run)
  }
  for (const name of ['pointerup', 'pointercancel']) {
    addEventListener(name, end, { capture: true, signal: press.signal })
  }
}
