/*
 * Checks that a list holds still under the pointer: rows that come above stay out of sight until
 * the hand leaves, and a press right after a move opens nothing. Rows is a small list around
 * useRowsUnderHand; the timers are faked, and mocked sizes put its rows 92 apart.
 */
import { mount } from '@vue/test-utils'
import { beforeEach, expect, it, vi } from 'vitest'
import { nextTick } from 'vue'
import { useRowsUnderHand } from './useRowsUnderHand'

const height = 92
const opened = vi.fn<(id: string) => void>()
const list = { scrollOffset: 0, scrollTo: vi.fn<(offset: number) => void>() }

/** Rows one below the other. */
const Rows = {
  props: ['ids'],
  setup(props: { ids: string[] }) {
    let box: HTMLElement | null = null
    const still = useRowsUnderHand(
      () => props.ids.map(id => ({ id })),
      () => box,
      () => list,
    )
    return { ...still, opened, take: (element: HTMLElement) => void (box = element) }
  },
  template: `<div :ref="take" v-bind="hand" :data-shift="shift">
    <p v-for="id in ids" :key="id" :data-row="id" @click="opened(id)">{{ id }}</p></div>`,
}

let view: ReturnType<typeof open>
const open = () => mount(Rows, { props: { ids: ['b', 'c'] }, attachTo: document.body })
beforeEach(() => {
  vi.useFakeTimers()
  vi.clearAllMocks()
  list.scrollOffset = 0
  view = open()
  // a component hears nothing that happened at the moment of its birth
  vi.advanceTimersByTime(1)
  vi.spyOn(HTMLElement.prototype, 'offsetHeight', 'get').mockReturnValue(height)
  // A row's place follows from its index, so one inserted above pushes the others down: b goes
  // from 0 to 92 when a comes before it.
  vi.spyOn(HTMLElement.prototype, 'getBoundingClientRect').mockImplementation(function (this: HTMLElement) {
    return new DOMRect(0, [...this.parentElement!.children].indexOf(this) * height, 300, height)
  })
  // Vitest runs a function returned from beforeEach after the test.
  return () => view.unmount()
})

const hover = () => view.trigger('pointermove')
async function press(id: string) {
  const row = view.get(`[data-row=${id}]`)
  const pointerdown = new PointerEvent('pointerdown', { bubbles: true })
  // by the clock that this file plays
  Object.defineProperty(pointerdown, 'timeStamp', { value: performance.now() })
  row.element.dispatchEvent(pointerdown)
  row.element.dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true, detail: 1 }))
  await nextTick()
}

it('lets new rows come above while the hand is over the list, and shows them when it has gone', async () => {
  await view.setProps({ ids: ['a', 'b', 'c'] })
  expect(view.attributes('data-shift')).toBe('false')
  await hover()
  await view.setProps({ ids: ['new', 'a', 'b', 'c'] })
  await nextTick()
  expect(view.attributes('data-shift')).toBe('true')
  // d comes at the end and moves nothing above it, so there is no shift.
  await view.setProps({ ids: ['new', 'a', 'b', 'c', 'd'] })
  expect(view.attributes('data-shift')).toBe('false')
  list.scrollOffset = height
  // something covers the page
  await view.trigger('pointerleave', { clientX: 9, clientY: 9 })
  expect(list.scrollTo).not.toHaveBeenCalled()
  // The box reaches from 0 to 92, so the leave at 9, 9 was still inside it, and this one at 999 is
  // really out.
  await view.trigger('pointerleave', { clientX: 9, clientY: 999 })
  expect(list.scrollTo).toHaveBeenCalledWith(0)
})

it('opens no row that has just slid below the hand', async () => {
  await press('b')
  await hover()
  await view.setProps({ ids: ['a', 'b', 'c'] })
  await press('b')
  // a now stands where b was, and b has slid down, so neither press opens a row. After 600 ms a
  // press counts again.
  await press('a')
  expect(opened.mock.calls).toEqual([['b']])
  vi.advanceTimersByTime(600)
  await press('a')
  expect(opened).toHaveBeenLastCalledWith('a')
})
