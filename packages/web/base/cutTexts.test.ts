/*
 * Fires pointer events at two cut paragraphs and reads back the `title` that the listener on the
 * document leaves on them.
 */
import { expect, it } from 'vitest'
import { followCutTexts } from './cutTexts'

followCutTexts()

it('lets a cut text be read whole, as it is now, unless somebody else says it', () => {
  document.body.innerHTML = `
    <p style="text-overflow: ellipsis"><b>差旅费报销单</b></p>
    <div title="第三季度预算"><p style="text-overflow: ellipsis">第三季度预算</p></div>`
  const [cut, said] = document.querySelectorAll('p')
  let width = 200
  for (const text of [cut!, said!]) {
    // A getter, so that setting `width` to 80 later makes the same paragraph fit its 100 px.
    Object.defineProperty(text, 'scrollWidth', { get: () => width })
    Object.defineProperty(text, 'clientWidth', { value: 100 })
  }
  const look = (element: Element) => {
    element.dispatchEvent(new Event('pointerover', { bubbles: true }))
    return element.closest('p')!.getAttribute('title')
  }
  const name = cut!.querySelector('b')!
  // The second stays without a title of its own, since the `title` of the `div` around it already
  // holds the text.
  expect([look(name), look(said!)]).toEqual(['差旅费报销单', null])
  name.textContent = '会议纪要'
  expect(look(name)).toBe('会议纪要')
  width = 80
  expect(look(name)).toBeNull()
})
