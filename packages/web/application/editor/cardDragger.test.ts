/*
 * Drags cards by mouse, scrolling and arrow keys, and checks the order that results. `open` makes
 * one card of each letter and adds the card `+` at the end; `order` reads the places back from the
 * card data, which the component changes in place. Timers are faked, so a moved card settles only
 * when a test moves the time on.
 */
import { enableAutoUnmount, mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { nextTick } from 'vue'
import CardDragger from './CardDragger.vue'
import { cardsOf } from './cards'

enableAutoUnmount(afterEach)
beforeEach(() => vi.useFakeTimers())
afterEach(() => vi.useRealTimers())

const Card = { props: ['itemData'], template: '<button data-handle>{{ itemData?.serviceCode }}</button>' }

/** Cards of 100 × 100 in three columns, the last one for adding. */
function open(codes: string) {
  const apps = [...codes].map(serviceCode => ({ serviceCode, serviceName: serviceCode }))
  const data = cardsOf(apps, { manage: Card, add: Card }, {})
  const props = { data, colNum: 3, cardOutsideWidth: 100, cardOutsideHeight: 100 }
  const view = mount(CardDragger, { props, attachTo: document.body })
  // Sent to the document and not to the card, as the pointer may leave the card during a drag.
  const pointer = (type: string, x: number, y: number) =>
    document.dispatchEvent(new MouseEvent(type, { clientX: x, clientY: y }))
  return {
    view,
    pointer,
    order: () =>
      data
        .toSorted((a, b) => a.positionNum - b.positionNum)
        .map(({ serviceCode }) => serviceCode ?? '+')
        .join(''),
    card: (code: string) => view.find(code === '+' ? '#addCommon' : `#card${code}`),
    // Only the distance from the starting point 500, 500 counts, not where the card lies.
    async drag(code: string, x: number, y: number) {
      await this.card(code).trigger('mousedown', { clientX: 500, clientY: 500 })
      pointer('mousemove', 500 + x, 500 + y)
      pointer('mouseup', 500 + x, 500 + y)
      await nextTick()
    },
  }
}

// Slots count from 1, row by row. From slot 1, 100 to the right and 100 down is column 2 of row 2,
// so slot 5. A card changes its slot once it is moved by more than half its size: 51 is enough, 49
// is not. Slot 6 holds `+` and is no target.
it.each([
  ['a', 100, 100, 'bcdea+', [1, 5]],
  ['e', -51, -51, 'eabcd+', [5, 1]],
  ['a', 49, 49, 'abcde+', undefined],
  // the place for adding, and what lies outside
  ['a', 200, 100, 'abcde+', undefined],
  ['a', 300, 0, 'abcde+', undefined],
  ['b', 0, -90, 'abcde+', undefined],
])('drags %s by %i, %i', async (code, x, y, order, slots) => {
  const { view, drag, ...cards } = open('abcde')
  // `drag` finds its card through `this`, which is lost when it is taken out of the object, so the
  // rest of the object is passed in.
  await drag.call(cards as never, code, x, y)
  expect(cards.order()).toBe(order)
  expect(view.emitted('swicthPosition')?.map(([from, to]) => [from, to])).toEqual(slots && [slots])
  // `finishDrag` comes after a drag without effect as well, but then without slots.
  expect(view.emitted<[number?, number?]>('finishDrag')?.[0]?.slice(0, 2)).toEqual(
    slots ?? [undefined, undefined],
  )
})

// The second drag starts while `a` is still settling and is ignored, so the order stays `bac+`.
// After 300 ms the same drag works.
it('leaves cards alone until the last one has settled, and the one for adding always', async () => {
  const cards = open('abc')
  await cards.drag('+', -200, 0)
  expect(cards.view.emitted('startDrag')).toBeUndefined()
  await cards.drag('a', 100, 0)
  await cards.drag('b', 100, 0)
  expect(cards.order()).toBe('bac+')
  vi.advanceTimersByTime(300)
  await cards.drag('b', 100, 0)
  expect(cards.order()).toBe('abc+')
})

// The pointer stays where it is while the box scrolls by 100, one row. The card follows by the
// same distance and so gets from slot 1 to slot 4.
it('moves a card in its scrolled box along with what scrolls below it', async () => {
  const cards = open('abcdef')
  const box = cards.view.element.parentElement!
  box.style.overflowY = 'auto'
  await cards.card('a').trigger('mousedown', { clientX: 500, clientY: 500 })
  box.scrollTop = 100
  box.dispatchEvent(new Event('scroll'))
  expect((cards.card('a').element as HTMLElement).style.translate).toBe('0px 100px')
  cards.pointer('mousemove', 500, 500)
  vi.advanceTimersByTime(200)
  expect(cards.order()).toBe('bcdaef+')
  cards.pointer('mouseup', 500, 500)
})

// A key without a valid target changes nothing: from slot 2, down would be slot 5, which holds
// `+`, and left of slot 1 there is none. No time passes between the keys, so they need not wait
// for a card to settle.
it('moves a card by the arrow keys on its handle', async () => {
  const cards = open('abcd')
  for (const [key, order] of [
    ['ArrowRight', 'bacd+'],
    ['ArrowDown', 'bacd+'],
    ['ArrowLeft', 'abcd+'],
    ['ArrowLeft', 'abcd+'],
    ['ArrowDown', 'bcda+'],
    ['ArrowUp', 'abcd+'],
  ] as const) {
    await cards.card('a').find('button').trigger('keydown', { key })
    expect([key, cards.order()]).toEqual([key, order])
  }
})
