// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { holdFocus } from '#runtime/inPage/heldFocus'

test('a field that was clicked, or opened by a shortcut, keeps the keys that a web view takes back, until the user goes on', async () => {
  document.body.innerHTML = '<input><controlledframe tabindex="0"></controlledframe>'
  const [field, view] = document.body.children as unknown as [HTMLInputElement, HTMLElement]
  holdFocus()
  const click = () => {
    // The made-up event moves no focus by itself: it makes the field the chosen one, and focus()
    // then gives it the keys.
    field.dispatchEvent(new Event('pointerdown', { bubbles: true }))
    field.focus()
  }
  // Long enough for the timers without delay that give the keys back, and shorter than the 100 ms
  // after which a view is given them once more.
  const settled = () => new Promise(done => setTimeout(done, 5))

  click()
  view.focus()
  await settled()
  expect(document.activeElement).toBe(field)

  // Tab counts as going on, so the field is no longer held.
  field.dispatchEvent(new KeyboardEvent('keydown', { key: 'Tab', bubbles: true }))
  view.focus()
  await settled()
  expect(document.activeElement).toBe(view)

  click()
  view.dispatchEvent(new Event('pointerdown', { bubbles: true }))
  view.focus()
  await settled()
  expect(document.activeElement).toBe(view)

  const press = (options: KeyboardEventInit) =>
    document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', { bubbles: true, ...options }))
  // The field gets the focus within 200 ms of this shortcut and is chosen without a click; the
  // letter typed next does not end that.
  press({ key: 'f', ctrlKey: true })
  field.focus()
  press({ key: '李' })
  view.focus()
  await settled()
  expect(document.activeElement).toBe(field)
})

test('a web view out of sight gives the keys back to the field that had them', async () => {
  document.body.innerHTML = '<input><controlledframe tabindex="0"></controlledframe>'
  const [field, view] = document.body.children as unknown as [HTMLInputElement, HTMLElement]
  // The stubs settle what counts as seen, so the view loses the keys to the field that had them
  // before.
  view.checkVisibility = () => false
  field.checkVisibility = () => true
  holdFocus()
  field.focus()
  view.focus()
  await new Promise(done => setTimeout(done, 5))
  expect(document.activeElement).toBe(field)
})

test('a view is given the keys once more while the page around still has them', async () => {
  document.body.innerHTML = '<button></button><controlledframe tabindex="0"></controlledframe>'
  const [button, view] = document.body.children as unknown as [HTMLElement, HTMLElement]
  view.checkVisibility = () => true
  const hasFocus = vi.spyOn(document, 'hasFocus').mockReturnValue(true)
  holdFocus()
  button.focus()
  view.focus()
  // Spied on only after the first focus, so that just the repeat is counted. It moves the focus
  // for real, then lets the page seem to have lost the keys, which ends the tries.
  const again = vi.spyOn(view, 'focus').mockImplementation(() => {
    HTMLElement.prototype.focus.call(view)
    hasFocus.mockReturnValue(false)
  })
  await vi.waitFor(() => expect(again).toHaveBeenCalled())
  again.mockClear()
  // Longer than two handovers of 100 ms, so a further try would show.
  await new Promise(done => setTimeout(done, 250))
  expect([document.activeElement, again.mock.calls]).toEqual([view, []])
})
