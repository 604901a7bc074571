import { flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { defineComponent, h } from 'vue'
import { ServiceError } from '#http'
import ListEnd from './ListEnd.vue'
import { stubEndInSight } from './testing/endInSight'
import { usePagedList } from './usePagedList'

/** The place has room for so many rows. */
let room: number
let rows: () => number
beforeEach(() => {
  setActivePinia(createPinia())
  stubEndInSight(() => rows() < room)
})
afterEach(() => vi.unstubAllGlobals())

function listOf(ask: (page: number) => Promise<number[] | ServiceError>) {
  let list!: ReturnType<typeof usePagedList<number[], number>>
  const Host = defineComponent(() => {
    list = usePagedList({
      event: 'rows',
      isQuiet: true,
      ask,
      read: page => page,
      keyOf: row => row,
      isMore: () => true,
    })
    rows = () => list.data.value.length
    list.restart()
    return () => h(ListEnd, { pages: list })
  })
  return { view: mount(Host), list }
}
const pageOf = (page: number) => Array.from({ length: 10 }, (_, at) => page * 10 + at)

it('fills a high place, and goes no further than the user looks', async () => {
  const ask = vi.fn(async (page: number) => pageOf(page))
  room = 35
  const { view } = listOf(ask)
  await flushPromises()
  expect(rows()).toBe(40)
  view.unmount()
})

it('stops at a page that failed until the user wants it, and at a service that repeats itself', async () => {
  const refusal = new ServiceError({ code: 403, message: '', response: { status: 403 } })
  const ask = vi.fn(async (page: number) => (page > 1 ? refusal : pageOf(page)) as number[] | ServiceError)
  room = 100
  const { view, list } = listOf(ask)
  await flushPromises()
  expect(ask).toHaveBeenCalledTimes(2)
  ask.mockImplementation(async page => pageOf(Math.min(page, 3)))
  await view.get('button').trigger('click')
  await flushPromises()
  expect([rows(), list.isEnd.value, view.find('button').exists()]).toEqual([30, true, false])
  expect(ask.mock.lastCall).toEqual([5])
  view.unmount()
})
