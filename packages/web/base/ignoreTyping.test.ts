import { beforeEach, expect, it, vi } from 'vitest'
import { fakeShell } from '#common/testing/fakeShell'
import { ignoreTyping } from './ignoreTyping'

const heard = vi.fn<(key: string) => void>()
let field: HTMLTextAreaElement
let isFocused: boolean
let shell: ReturnType<typeof fakeShell>

beforeEach(() => {
  vi.useFakeTimers()
  vi.clearAllMocks()
  document.body.innerHTML = '<textarea></textarea>'
  field = document.querySelector('textarea')!
  field.onkeydown = ({ key }) => heard(key)
  field.checkVisibility = () => true
  field.focus()
  isFocused = false
  shell = fakeShell({ 'win-isFocused': () => isFocused })
  Object.assign(globalThis, { korvane: shell.korvane })
  // as the page of a window that was hidden
  vi.spyOn(document, 'hasFocus').mockReturnValue(true)
})

const come = () => shell.message('win-focus')
/** One key in 200 ms. */
const write = (...keys: string[]) =>
  keys.map(key => {
    const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true })
    field.dispatchEvent(event)
    vi.advanceTimersByTime(200)
    return event.defaultPrevented
  })

it('keeps what is written for another program out of the window, until the user pauses', async () => {
  await ignoreTyping()
  vi.advanceTimersByTime(1500)
  come()
  expect(document.activeElement).toBe(document.body)
  expect(write(...'secret word', 'Enter')).not.toContain(false)
  expect(heard).not.toHaveBeenCalled()
  vi.advanceTimersByTime(1000)
  expect(document.activeElement).toBe(field)
  write('a')
  expect(heard).toHaveBeenCalledWith('a')
})

it('takes the keys again when the user presses something there, or wrote there all along', async () => {
  await ignoreTyping()
  come()
  field.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }))
  write('a')
  isFocused = true
  await ignoreTyping()
  write('b')
  expect(heard.mock.calls).toEqual([['a'], ['b']])
})
