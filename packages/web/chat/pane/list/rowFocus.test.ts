import { effectScope, nextTick, ref, shallowRef } from 'vue'
import { afterEach, expect, it, vi } from 'vitest'
import { useRowFocus } from './rowFocus'

const scope = effectScope()
afterEach(() => scope.stop())

it('leads to the newest message, and with the arrows to the others', async () => {
  document.body.innerHTML = `<ul>
    <li><p role="article">1</p><p role="article">2</p></li>
    <li><p role="article">3<button>回复</button></p></li>
    <li>李四撤回了一条消息</li>
  </ul>`
  const list = document.querySelector('ul')!
  const items = shallowRef([1])
  const writeOn = vi.fn()
  const focus = scope.run(() => useRowFocus({ body: ref(list) }, items, writeOn))!
  list.addEventListener('keydown', focus.onKeydown)
  items.value = [1, 2]
  await nextTick()
  const stops = () => [...list.querySelectorAll('[tabindex="0"]')].map(row => row.firstChild?.textContent)
  const press = (key: string) => {
    const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true })
    const leadsAway = vi.fn()
    document.addEventListener('keydown', leadsAway, { once: true })
    document.activeElement!.dispatchEvent(event)
    document.removeEventListener('keydown', leadsAway)
    return [event.defaultPrevented && 'moves', leadsAway.mock.calls.length && 'leads away'].find(Boolean)
  }
  /** By the keyboard, or with a click. */
  const enter = (isVisible: boolean) => {
    const row = list.querySelector<HTMLElement>('[tabindex="0"]')!
    row.focus()
    focus.onFocusin({ target: { matches: () => isVisible } } as unknown as FocusEvent)
  }
  expect(stops()).toEqual(['3'])
  enter(false)
  expect([press('ArrowUp'), stops()]).toEqual(['leads away', ['3']])
  enter(true)
  expect([press('ArrowUp'), stops(), document.activeElement?.textContent]).toEqual(['moves', ['2'], '2'])
  expect([press('ArrowDown'), press('ArrowDown'), stops()]).toEqual(['moves', undefined, ['3']])

  async function loseButton(isVisible: boolean) {
    const button = document.createElement('button')
    list.querySelector('[tabindex="0"]')!.append(button)
    button.focus()
    const event = { target: Object.assign(button, { matches: () => isVisible }) } as unknown as FocusEvent
    focus.onFocusin(event)
    focus.onFocusout(event)
    button.remove()
    await nextTick()
  }
  await loseButton(true)
  items.value = [1, 2]
  await nextTick()
  expect([document.activeElement?.textContent, writeOn.mock.calls.length]).toEqual(['3回复', 0])
  await loseButton(false)
  expect(writeOn).toHaveBeenCalledOnce()
})
