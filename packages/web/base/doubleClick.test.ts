import { expect, it, vi } from 'vitest'
import { followDoubleClicks } from './doubleClick'

followDoubleClicks()

const buttons = (...names: string[]) => names.map(name => `<button>${name}</button>`).join('')

/** As often as the hand does it, every `pace` ms: each press is for what lies first in the page then. */
function press(times: number, pace = 150) {
  for (let detail = 1; detail <= times; detail++)
    for (const name of ['mousedown', 'click']) {
      const event = new MouseEvent(name, { detail, bubbles: true, cancelable: true })
      Object.defineProperty(event, 'timeStamp', { value: detail * pace })
      document.querySelector('button')!.dispatchEvent(event)
    }
}

it('presses nothing with a double click that was not there before it', () => {
  const pressed = vi.fn<(name: string) => void>()
  document.body.onclick = ({ target }) => {
    const name = (target as Element).textContent
    pressed(name)
    if (name === '部门') document.body.innerHTML = buttons('小组')
    else (target as Element).remove()
  }
  document.body.innerHTML = buttons('部门')
  press(2)
  expect(pressed.mock.calls).toEqual([['部门']])
  press(1)
  expect(pressed).toHaveBeenLastCalledWith('小组')

  // a row that moves as it opens leaves its place to the next one
  document.body.innerHTML = buttons('李四', '王五')
  document.body.onclick = ({ target }) => {
    pressed((target as Element).textContent)
    document.body.append(target as Element)
  }
  pressed.mockClear()
  press(2)
  expect(pressed.mock.calls).toEqual([['李四']])
  // with time to see it
  press(2, 400)
  expect(pressed.mock.calls.slice(1)).toEqual([['王五'], ['李四']])

  // one after the other is taken away
  document.body.innerHTML = buttons('甲', '乙', '丙')
  document.body.onclick = ({ target }) => {
    pressed((target as Element).textContent)
    ;(target as Element).remove()
  }
  pressed.mockClear()
  press(3)
  expect(pressed.mock.calls).toEqual([['甲'], ['乙'], ['丙']])
})
