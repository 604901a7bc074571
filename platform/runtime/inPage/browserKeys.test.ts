// @vitest-environment happy-dom
import { expect, it } from 'vitest'
import { isBrowserKey, takeBrowserKeys } from './browserKeys'

function pressed(keys: string) {
  const key = keys.split('+').at(-1)!
  const [ctrlKey, metaKey, altKey, shiftKey] = ['Ctrl', 'Cmd', 'Alt', 'Shift'].map(name =>
    keys.includes(name),
  )
  // "с" of a Russian keyboard lies where "c" does.
  const keyCode = key.replace('с', 'c').toUpperCase().charCodeAt(0)
  return { key, keyCode, ctrlKey: ctrlKey!, metaKey: metaKey!, altKey: altKey!, shiftKey: shiftKey! }
}

it.each([
  [
    false,
    'F5 Ctrl+r Ctrl+p Ctrl+0 Ctrl+Shift+I Ctrl+Shift+Delete Alt+ArrowLeft BrowserBack',
    'r Ctrl+v Ctrl+с Ctrl+Shift+Z Ctrl+Enter Ctrl+Delete Ctrl+Shift+ArrowLeft Ctrl+Alt+e Shift+F10 Escape',
  ],
  [true, 'Cmd+r Cmd+Shift+C', 'Cmd+c Ctrl+e Alt+e Alt+ArrowLeft'],
])('leaves the keys that write and edit (macOS: %s)', (isMac, taken, left) => {
  const all = `${taken} ${left}`.split(' ')
  expect(all.filter(keys => isBrowserKey(pressed(keys), isMac))).toEqual(taken.split(' '))
})

it('takes the wheel from the browser while the command key is held', () => {
  takeBrowserKeys({ isOwn: false })
  dispatchEvent(new Event('DOMContentLoaded'))
  const isTaken = (held: object) => {
    const turn = Object.assign(new Event('wheel', { cancelable: true }), held)
    dispatchEvent(turn)
    return turn.defaultPrevented
  }
  expect([{}, { ctrlKey: true }, { metaKey: true }].map(isTaken)).toEqual([false, true, true])
})
