import { expect, it } from 'vitest'
import { answeredElsewhere, followLateKeys } from './lateKeys'

it("leaves an Enter to the desktop's own dialog, also when it closes under the finger", async () => {
  followLateKeys()
  document.body.innerHTML = '<textarea></textarea>'
  const field = document.querySelector('textarea')!
  /** As the browser tells it, so long after now. Says whether the page hears it. */
  function tell(event: Event, later = 0) {
    let isHeard = false
    Object.defineProperties(event, {
      isTrusted: { value: true },
      timeStamp: { value: performance.now() + later },
    })
    field.addEventListener(event.type, () => (isHeard = true), { once: true })
    field.dispatchEvent(event)
    return isHeard
  }
  const comeBack = (later = 0) => tell(new FocusEvent('focusin', { bubbles: true }), later)
  const strike = (later: number, repeat = false) =>
    tell(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true, repeat }), later)

  comeBack()
  expect(strike(1000)).toBe(true)
  let choose = (_file: string) => {}
  const answer = answeredElsewhere(new Promise<string>(done => (choose = done)))
  // the window is back before the answer
  comeBack()
  expect([strike(50), strike(100, true), strike(700, true)]).toEqual([false, false, false])
  choose('photo.png')
  expect(await answer).toBe('photo.png')
  expect([strike(100), strike(700)]).toEqual([false, true])

  const files = document.body.appendChild(Object.assign(document.createElement('input'), { type: 'file' }))
  for (const type of ['change', 'cancel']) {
    expect(strike(700)).toBe(true)
    files.dispatchEvent(new Event(type, { bubbles: true }))
    expect([strike(100), strike(150, true), strike(700)]).toEqual([false, false, true])
  }

  // who changes windows himself goes on where he was
  comeBack(2000)
  expect(strike(2050)).toBe(true)
})
