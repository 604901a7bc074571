/*
 * The filter is used without a component, with `search` and `Toast` as mocks, so that each tick or
 * day can be judged by the codes, days and calls it leaves.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { Toast } from '#web/base'
import { codesOf, useDocumentFilter } from './documentFilter'

vi.mock(import('#web/base'), async original => ({ ...(await original()), Toast: vi.fn() as never }))

const search = vi.fn()
let documents: ReturnType<typeof useDocumentFilter>
beforeEach(() => {
  vi.clearAllMocks()
  documents = useDocumentFilter(search)
})

it('ticks kinds of documents, of which all or none is everything', () => {
  // Index 0 is the entry for everything. Unticking 1 and then 4 leaves none, which means
  // everything; ticking 0 then changes nothing; and the seventh single kind, at the end, turns
  // into everything again.
  const codes = [1, 4, 1, 4, 0, 1, 2, 3, 4, 5, 6, 7].map(index => {
    documents.tick(index)
    return codesOf(documents.filter)
  })
  const everything = '2,3,4,5,6,7,8'
  expect(codes.join(' ')).toBe(
    `2 2,5 5 ${everything} ${everything} 2 2,3 2,3,4 2,3,4,5 2,3,4,5,6 2,3,4,5,6,7 ${everything}`,
  )
})

it('searches once both days are chosen, and refuses days that cannot be', () => {
  const { filter, chooseDay } = documents
  chooseDay('startTime', '2026-03-05')
  expect(search).not.toHaveBeenCalled()
  chooseDay('endTime', '2026-03-04')
  // The refused end is emptied while the start stays, so the next attempts are still compared with
  // it.
  expect([filter.endTime, vi.mocked(Toast).mock.lastCall]).toEqual(['', ['截止时间不能早于开始时间']])
  chooseDay('endTime', '2999-01-01')
  expect([filter.endTime, vi.mocked(Toast).mock.lastCall]).toEqual(['', ['截止时间不能大于当前时间']])
  chooseDay('endTime', '2026-03-05')
  expect([filter.endTime, search.mock.calls.length]).toEqual(['2026-03-05', 1])
})
