/*
 * The result list is mounted on fake timers around an engine that is already filled, so no service
 * is needed. The tests act as the surrounding panel would: they change props and send tab changes
 * and keys over the event bus. They judge by the calls of `init`, which starts a search, by the
 * calls of `opened`, and by the rows and headings drawn. Some replace `init` once, to empty or
 * delay single categories.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { $eventbus } from '#common/eventbus'
import { createTestCache } from '#im/cache/testing/testCache'
import { connectStore } from '#web/base'
import { createSearchEngine } from '../engine/engine'
import { filledEngine } from '../testing/filledCategories'
import type { ResultTab, SearchCategory, SearchEngine, SearchHit, Trigger } from '../types'
import SearchResult from './SearchResult.vue'

// The rest of the module stays real. Just the factory is replaced, so that the component works on
// the very engine the test holds.
vi.mock(import('../engine/engine'), async original => ({
  ...(await original()),
  createSearchEngine: vi.fn(),
}))

/**
 * One route takes any path, so links and navigation resolve wherever they lead.
 */
const router = createRouter({
  history: createMemoryHistory(),
  routes: [{ path: '/:place(.*)', component: { template: '<i />' } }],
})

const opened = vi.fn<(hit: SearchHit, trigger: Trigger) => void>()
let engine: SearchEngine
let init: ReturnType<typeof vi.fn>
let view: ReturnType<typeof open>

function open() {
  return mount(SearchResult, {
    props: {
      keyword: '',
      selectedTab: { name: '', value: 'all' as ResultTab },
      fileTabList: [],
      enableAISearch: false,
    },
    global: { plugins: [router] },
    attachTo: document.body,
  })
}

// The order matters: timers are faked and the engine is spied on and handed to the factory before
// `open` mounts the component that takes it.
beforeEach(() => {
  vi.useFakeTimers()
  vi.clearAllMocks()
  setActivePinia(createPinia())
  connectStore()
  createTestCache()
  engine = filledEngine(opened)
  init = vi.spyOn(engine, 'init') as never
  vi.mocked(createSearchEngine).mockReturnValue(engine)
  view = open()
})
// The view hangs in the document's body, so it has to go before the next test looks for rows.
afterEach(() => {
  view.unmount()
  vi.useRealTimers()
})

/**
 * The default of 200 ms is long enough for the search to start; the tests pass 100 to stay within
 * the pause.
 */
async function type(keyword: string, pause = 200) {
  await view.setProps({ keyword })
  await vi.advanceTimersByTimeAsync(pause)
  await flushPromises()
}
/**
 * The event goes out before the awaited redraw, so the component hears of the switch while the old
 * tab is still drawn.
 */
async function switchTo(value: ResultTab, mode?: 'getMore') {
  const drawn = view.setProps({ selectedTab: { name: '', value } })
  $eventbus.$emit('onSelectedTabContent', value, mode)
  await drawn
  await flushPromises()
}
/**
 * Each key is settled before the next, since a step starts from the row the last one selected.
 */
async function press(...keys: string[]) {
  for (const key of keys) {
    $eventbus.$emit('onGlobalSearchKeydown', new KeyboardEvent('keydown', { key }))
    await flushPromises()
  }
}
const selected = () => view.find('[aria-selected=true] .title, [aria-selected=true] .name')
const titles = () => view.findAll('.section .name[aria-expanded]').map(title => title.text())
/**
 * These are the engine's live records: what a test writes into them changes what is drawn.
 */
const records = () => engine.resultData.value as unknown as Record<ResultTab, SearchCategory>

it('searches once the typing pauses, and opens nothing that was found for another keyword', async () => {
  await type('计', 100)
  await type('计划')
  expect(init).toHaveBeenCalledOnce()
  // The pause still runs, so the rows on show belong to the keyword before, and Enter must not
  // open them.
  await type('计划书', 100)
  await press('Enter')
  expect(opened).not.toHaveBeenCalled()

  init.mockClear()
  // The switch searches at once. The count still stands at one after the full pause for the same
  // keyword, so it is not searched for twice.
  await switchTo('message')
  expect(init).toHaveBeenCalledOnce()
  await type('计划书')
  expect(init).toHaveBeenCalledOnce()
})

// Enter comes 100 ms after typing, before there are hits, and is remembered. Typing on, or Escape
// and another tab, cancels it.
it('opens the first hit as soon as it is there when Enter was pressed before, unless the user moves on', async () => {
  for (const [moveOn, opens] of [
    [async () => {}, 1],
    [() => type('计划员', 100), 0],
    [() => press('Enter', 'Escape').then(() => switchTo('message')), 0],
  ] as const) {
    opened.mockClear()
    await type('计划', 100)
    await press('Enter')
    await moveOn()
    await vi.advanceTimersByTimeAsync(200)
    await flushPromises()
    expect(opened).toHaveBeenCalledTimes(opens)
    // Back to the full list and no keyword, so each case starts alike.
    await switchTo('all')
    await type('')
  }
})

it('walks with the keys through all rows that are unfolded, and stops at both ends', async () => {
  await type('计划')
  const rows = view.findAll('.result-item').map(row => row.element)
  for (const row of rows) {
    expect(view.find('[aria-selected=true]').element).toBe(row)
    await press('ArrowDown')
  }
  expect(selected().text()).toBe('计划部')
  // Down stays on the last row, Up goes to the one above it, and Enter opens that.
  await press('ArrowDown', 'ArrowUp', 'Enter')
  expect(opened).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ key: 'PLAN-12' }), 'keyboard')

  await view.findAll('.section')[1]!.find('.name').trigger('click')
  // As many steps up as there were rows press on against the upper end, so the one step down
  // counts from the first row.
  await press(...rows.map(() => 'ArrowUp'), 'ArrowDown')
  expect(selected().text()).toBe('计划员1')
})

// The number is the time in milliseconds from typing to Enter. At 100 the search has not begun, at
// 300 its rows have only just appeared, and at 700 they have stood long enough to be meant.
it.for([
  ['before', 100, false],
  ['just after', 300, false],
  ['long after', 700, false],
  ['just after, and again long after', 300, true],
] as const)('%s others were found, Enter means what its user could see', async ([, time, isTwice]) => {
  let found: SearchCategory['data'] = []
  // The contacts are slow and the two people categories are emptied, so hits of other categories
  // take the top in their absence.
  init.mockImplementationOnce(async () => {
    void engine.getMessage()
    found = records().contacts.data
    for (const type of ['recentContacts', 'friends'] as const) records()[type].data = []
    Object.assign(records().contacts, { data: [], isLoading: true, isSlow: true })
  })
  await type('计划', time)
  await press('Enter')
  // In the repeated case the second Enter comes 800 ms after typing, when the rows have long been
  // in view.
  await vi.advanceTimersByTimeAsync(isTwice ? 500 : 200)
  await flushPromises()
  if (isTwice) await press('Enter')
  const hasSeen = isTwice || time > 600
  // More than five headings prove that there was something to open, so a count of 0 means that
  // Enter was held back.
  expect([titles().length > 5, opened.mock.calls.length]).toEqual([true, hasSeen ? 1 : 0])
  // Now the contacts arrive. An Enter still held back opens the first of them; one that has opened
  // another row does not open again.
  Object.assign(records().contacts, { data: found, isLoading: false, isSlow: false })
  await flushPromises()
  expect(opened).toHaveBeenCalledOnce()
  // the contacts' own
  expect(opened.mock.calls[0]![0] === found[0]).toBe(!hasSeen)
})

it('shows that a service still looks, as long as nothing was found', async () => {
  init.mockImplementationOnce(async () => {
    for (const one of Object.values(records())) Object.assign(one, { data: [], isLoading: false })
    records().contacts.isLoading = true
  })
  await type('计划')
  // The waiting mark goes with the last loading category, while the cover stays as long as there
  // is nothing to list.
  const shown = () => ['.waiting', '.cover'].map(mark => view.find(mark).exists())
  expect(shown()).toEqual([true, true])
  records().contacts.isLoading = false
  await flushPromises()
  expect(shown()).toEqual([false, true])
})

it('puts what comes late below all that is there by then', async () => {
  let found: SearchCategory['data'] = []
  init.mockImplementationOnce(async () => {
    void engine.getMessage()
    found = records().contacts.data
    Object.assign(records().contacts, { data: [], isLoading: true })
  })
  await type('计划')
  const { contacts } = records()
  // The contacts load without being slow yet, so the categories after them are held back.
  expect(titles().length).toBeLessThan(3)
  // until it is slow, those below wait for it
  contacts.isSlow = true
  await flushPromises()
  const [before, row] = [titles(), selected().text()]
  expect(before.length).toBeGreaterThan(5)
  Object.assign(contacts, { data: found, isLoading: false, isSlow: false })
  await flushPromises()
  // Though the contacts stand near the top by order, their heading comes last, and the selected
  // row is the same as before.
  expect([titles(), selected().text()]).toEqual([[...before, '联系人'], row])
})

it('searches for a tab of its own only what is not there yet', async () => {
  await type('计划')
  init.mockClear()
  await switchTo('documents')
  // The search for all results had already brought the documents, so the tab draws its ten rows
  // without another.
  expect([init.mock.calls.length, view.findAll('.result-item').length]).toEqual([0, 10])
  // With nothing held for the departments, a plain switch has to search, but one with `getMore`
  // does not.
  records().dept.totalData = []
  await switchTo('dept', 'getMore')
  expect(init).not.toHaveBeenCalled()
  await switchTo('dept')
  await switchTo('all')
  expect(init).toHaveBeenCalledTimes(2)
})

it('opens nothing by the second half of the double click that has brought another list', async () => {
  await type('计划')
  await switchTo('documents', 'getMore')
  // `detail` is the browser's count of clicks in a row: 2 belongs to a double click begun on the
  // list before and opens nothing, 1 is a fresh click.
  const click = (detail: number) => {
    for (const name of ['mousedown', 'click'])
      view
        .get('.result-item')
        .element.dispatchEvent(new MouseEvent(name, { detail, bubbles: true, cancelable: true }))
    return opened.mock.calls.length
  }
  expect([click(2), click(1)]).toEqual([0, 1])
})
