/*
 * Runs the settings writer, the time filter, the strip and the scrolling without mounting a
 * component: the service functions are mocks, and lists and listeners are plain callbacks. The
 * settings test keeps the service's record in a local variable, so lost writes show up in it. The
 * time tests share a clock frozen at nine in the morning, which makes windows that depend on the
 * present comparable to the millisecond.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { serviceApi } from '#http'
import { changeCentreSettings } from './settings'
import { TodoAllCategoryFactory } from './strip/allCategories'
import { scrollIntoCentre } from './strip/scrollIntoCentre'
import { useStrip } from './strip/useStrip'
import { useTimeFilter } from './time/useTimeFilter'
import type { CategoryNode, TimeWindow } from './types'

// All three changes start in the same turn, and each has to read the record before it writes.
// Without the chain of promises in changeCentreSettings all of them would read the first record,
// and the last write would drop what the others had set.
test('settings that are changed at once leave each other alone', async () => {
  let kept = '{"doneSort":{"sortType":"desc"}}'
  const answered = <Reply>(reply: Reply) => new Promise<Reply>(done => setTimeout(done, 5, reply))
  vi.spyOn(serviceApi.todoCenter, 'getSettingInfo').mockImplementation(() =>
    answered({ flag: 0, result: { content: kept } }),
  )
  vi.spyOn(serviceApi.todoCenter, 'configSettingInfo').mockImplementation(settings => {
    // The whole record is replaced, not merged, so a field missing from what was sent is gone.
    kept = JSON.stringify(settings)
    return answered({ flag: 0 })
  })
  const sort = (sortType: 'asc' | 'desc') => ({ sortFiled: 'ctime', sortType })
  // The first and the last change touch the same field, so the result also shows that they are
  // written in the order of the calls.
  const changes = [{ todoSort: sort('asc') }, { notifySort: sort('desc') }, { todoSort: sort('desc') }]
  expect(await Promise.all(changes.map(changeCentreSettings))).toEqual([true, true, true])
  expect(JSON.parse(kept)).toEqual({
    doneSort: { sortType: 'desc' },
    todoSort: sort('desc'),
    notifySort: sort('desc'),
  })
})

describe('the window of time', () => {
  beforeEach(() => void vi.useFakeTimers({ now: new Date(2026, 11, 26, 9) }))
  afterEach(() => void vi.useRealTimers())

  // Months count from 0, so 11 is December; without a time the result is local midnight.
  const day = (date: number, ...time: number[]) => new Date(2026, 11, date, ...time).getTime()

  test('ends with the day, for a preset and for days of one’s own', () => {
    const heard: TimeWindow[] = []
    const filter = useTimeFilter({ timeFilter: window => heard.push(window) }, () => false)
    filter.choose('oneWeek')
    // Opens the picker and reports nothing, which is why four calls leave three windows.
    filter.choose('customTime')
    filter.selectFinish({ startTime: day(1), endTime: day(3) })
    filter.choose('allTime')
    expect(heard).toEqual([
      { startTime: day(19, 9), endTime: day(26, 23, 59, 59, 999) },
      { startTime: day(1), endTime: day(3, 23, 59, 59) },
      { startTime: '', endTime: '' },
    ])
  })

  test('stays as it is when a picker is given up, also after its entry was marked by the menu', () => {
    const timeFilter = vi.fn()
    const plan = { _id: 'p', id: 'p', name: '出差', content: '{}' }
    const filter = useTimeFilter({ timeFilter, queryFilter: vi.fn() }, () => true)
    const chosen = () => filter.choices.value.filter(({ selected }) => selected).map(({ id }) => id)
    filter.choose('solutionQuery')
    filter.querySelect(plan)
    filter.choose('customTime')
    // Stands for the menu marking the clicked entry by itself; giveUp has to set the marks again
    // from the choice still in force.
    filter.choices.value.find(({ id }) => id === 'customTime')!.selected = true
    filter.giveUp()
    expect([filter.title.value, chosen(), filter.opened.value]).toEqual([
      '出差',
      ['solutionQuery'],
      undefined,
    ])

    // The second call finds no plan and returns early, so the list hears of one reset.
    filter.resetQuerySolution()
    filter.resetQuerySolution()
    expect([filter.title.value, chosen()]).toEqual(['所有时间', ['allTime']])
    expect(timeFilter.mock.calls).toEqual([[{ startTime: 0, endTime: Date.now() }]])
  })
})

describe('the strip of categories', () => {
  const node = (value: string, name: string, more: Partial<CategoryNode> = {}): CategoryNode => ({
    ...TodoAllCategoryFactory.allFist({ cate1st: '' }),
    value,
    name,
    showName: name,
    type: '',
    ...more,
  })

  test('shows for the chosen category what was chosen below it', () => {
    const all = { ...TodoAllCategoryFactory.allFist(), children: [TodoAllCategoryFactory.allSecond()] }
    const [whole, trips] = [node('a_all', '全部', { type: 'cateAll' }), node('a1', '出差', { count: 2 })]
    const approvals = node('a', '审批', { count: 5, children: [whole, trips] })
    let list = [all, approvals]
    const told: string[] = []
    const strip = useStrip(
      () => list,
      ({ value }) => told.push(value),
    )
    const shown = () => list.map(item => `${strip.nameOf(item)} ${strip.countOf(item)}`)

    strip.choose(approvals)
    expect([shown(), whole.selected]).toEqual([['全部 0', '审批 5'], true])
    strip.chooseBelow(trips)
    expect([shown(), whole.selected, strip.secondCate.value]).toEqual([['全部 0', '出差 2'], false, 'a1'])

    // The chosen category leaves the strip: the first update falls back to the head and reports
    // it, the second finds its choice present and stays silent.
    list = [all]
    strip.updateSelectValue()
    strip.updateSelectValue()
    expect([told, strip.firstCateValue.value]).toEqual([['a', 'a1', 'all_first'], 'all_first'])
  })

  // The container is 300 px wide and the entry 50, so an entry at 151 leaves 300 - 201 = 99 px
  // behind it and scrolls, while one at 150 leaves exactly 100 and stays. At 79 the 80 px wanted
  // before it are missing.
  test.each([
    ['cut at the right', 250, true],
    ['with 99 px of room behind it', 151, true],
    ['with 100 px of room on both sides', 150, false],
    ['with little room before it', 79, true],
  ])('scrolls to an entry %s', (_, offsetLeft, scrolls) => {
    const scrollTo = vi.fn()
    scrollIntoCentre({ clientWidth: 300, scrollLeft: 0, scrollTo }, { offsetLeft, offsetWidth: 50 })
    expect(scrollTo).toHaveBeenCalledTimes(Number(scrolls))
  })
})
