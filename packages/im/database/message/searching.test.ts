import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest'
import { FakeClock } from '#common/testing/fakeClock'
import { conversation } from '../testing/messages'
import { openDatabase } from '../testing/openDatabase'
import type { SearchConditions } from './searching'

let database: ReturnType<typeof openDatabase>
afterAll(() => database.close())

const only = (id: string, given: object) => ({ ...conversation(id, 1)[0]!, id, matchText: 'word', ...given })

beforeAll(async () => {
  database = openDatabase({ clock: new FakeClock() })
  const { message } = database.DBManager
  await message.insertMessage([
    ...conversation('g1', 30),
    ...conversation('g2', 5, { ts: 7000, sender: '1003' }),
    only('file', { contentType: 4, ts: 8000 }),
    only('hidden', { visibles: ['1002'], ts: 8001 }),
    only('deleted', { ts: 8002 }),
    only('signs', { matchText: '100%_a\\b', ts: 8003 }),
    only('no sign', { matchText: '100 xa b', ts: 8004 }),
    only('ipa_1', { type: 'pubaccount', ts: 8005 }),
    only('ipa_2', { type: 'pubaccount', ts: 8006 }),
    only('ipa_3', { type: 'chat', ts: 8007 }),
  ])
  await message.insertDeleteMsg(['deleted', 'g1-29'])
})

/** What a search hands to its callback. */
async function answerOf<Options, Result>(
  search: (options: Options & { success(result: Result): void }) => unknown,
  options: NoInfer<Options>,
) {
  const success = vi.fn<(result: Result) => void>()
  await search({ ...options, success })
  expect(success).toHaveBeenCalledOnce()
  return success.mock.calls[0]![0]
}

describe('in all conversations', () => {
  interface Search {
    matchText?: string
    conditions?: SearchConditions
    contentType?: number[]
    secretaryList?: string[]
  }

  test.each<[string, Search, string[]]>([
    ['a word, whatever the kind, of whom the user sees', { matchText: 'WORD' }, ['ipa_3', 'file']],
    ['a kind', { matchText: 'word', contentType: [4] }, ['file']],
    ['chosen assistants', { matchText: 'word', secretaryList: ['ipa_2'] }, ['ipa_3', 'ipa_2', 'file']],
    ['signs as they are', { matchText: '%_a\\b' }, ['signs']],
    ['a conversation', { matchText: '第5条', conditions: { digests: [{ id: 'g2' }] } }, ['g2-5']],
    [
      'a sender without a word',
      { conditions: { members: [{ id: 1003 }] } },
      ['g2-5', 'g2-4', 'g2-3', 'g2-2', 'g2-1'],
    ],
    ['a time', { conditions: { startTime: 3000, endTime: 4000 } }, ['g1-4', 'g1-3']],
    ['half a time, which is none', { matchText: 'word', conditions: { startTime: 9000 } }, ['ipa_3', 'file']],
  ])('finds %s', async (_, search, expected) => {
    const { result } = await answerOf(database.DBManager.message.globalSearchMessage, search)
    expect(result.map(({ id }) => id)).toEqual(expected)
  })

  test('pages follow each other across messages of the same time', async () => {
    const { globalSearchMessage } = database.DBManager.message
    const pages: string[][] = []
    let cursor = {}
    for (let hasMore = true; hasMore;) {
      const { result, pageInfo } = await answerOf(globalSearchMessage, {
        matchText: 'g',
        pageSize: 3,
        ...cursor,
      })
      pages.push(result.map(({ id }) => id))
      hasMore = pageInfo.hasMore
      cursor = {
        cursorTs: pageInfo.nextCursorTs,
        cursorId: pageInfo.nextCursorId,
        cursorSessionVersion: pageInfo.nextCursorSessionVersion,
      }
    }
    const all = pages.flat()
    expect(all).toHaveLength(34)
    expect(new Set(all).size).toBe(34)
    const around = all.slice(all.indexOf('g1-8'), all.indexOf('g1-6') + 1)
    expect(around).toEqual(['g1-8', 'g2-5', 'g2-4', 'g2-3', 'g2-2', 'g2-1', 'g1-7', 'g1-6'])
  })

  test('a search by parts finds the same, and skips conversations that are known', async () => {
    const { globalSearchMessage } = database.DBManager.message
    const find = async (known: string[]) => {
      const found: string[] = []
      let cursor = {}
      let hasMore = true
      for (let part = 0; hasMore && part < 20; part++) {
        const search = { matchText: '第5条', scope: 4, known, ...cursor }
        const { result, pageInfo } = await answerOf(globalSearchMessage, search)
        found.push(...result.map(({ id }) => id))
        hasMore = pageInfo.hasMore
        cursor = { cursorTs: pageInfo.nextCursorTs, cursorId: pageInfo.nextCursorId }
      }
      expect(hasMore).toBe(false)
      return found
    }
    expect(await find([])).toEqual(['g2-5', 'g1-5'])
    expect(await find(['g2'])).toEqual(['g1-5'])
  })

  test('hits are counted for the conversations that are asked for', async () => {
    const { globalSearchMessageTotals: count, globalSearchMessage } = database.DBManager.message
    const targetOppositeIds = ['g1', 'g2', 'ipa_1', 'file']
    expect(await answerOf(count, { matchText: '条', targetOppositeIds })).toEqual({ g1: 29, g2: 5 })
    expect(await answerOf(count, { matchText: '条' })).toEqual({})
    const success = vi.fn()
    await globalSearchMessage({ success })
    expect(success).not.toHaveBeenCalled()
  })
})

describe('in one conversation', () => {
  const versionsOf = (rows: { sessionVersion: number }[]) => rows.map(({ sessionVersion }) => sessionVersion)

  test('hits come newest first, or as pages that read downwards', async () => {
    const { searchMessage, searchMessagePage } = database.DBManager.message
    const search = { oppositeId: 'g1', contentType: [2], matchText: '第2' }
    const first = await answerOf(searchMessage, { ...search, pageSize: 3 })
    expect(versionsOf(first.result)).toEqual([28, 27, 26])
    expect(first.pageInfo).toEqual({ hasMore: true, nextCursorSessionVersion: 26 })
    const rest = await answerOf(searchMessage, { ...search, cursorSessionVersion: 26 })
    expect(versionsOf(rest.result)).toEqual([25, 24, 23, 22, 21, 20, 2])
    expect(rest.pageInfo).toEqual({ hasMore: false, nextCursorSessionVersion: 2 })

    const page = await answerOf(searchMessagePage, { ...search, pageSize: 3 })
    expect(versionsOf(page.result)).toEqual([26, 27, 28])
    expect(page.page).toEqual({ pageSize: 3, hasMore: true, nextSessionVersion: 26 })
    const before = await answerOf(searchMessagePage, { ...search, pageSize: 0, beforeSessionVersion: 21 })
    expect(versionsOf(before.result)).toEqual([2, 20])
    expect(before.page).toEqual({ pageSize: 20, hasMore: false, nextSessionVersion: 2 })
  })

  test.each([
    ['sender', { senderIds: [1003] }, 0],
    ['time', { startTime: 3000, endTime: 5000 }, 3],
    ['no kind', { contentType: [] }, 0],
  ])('hits are narrowed by %s', async (_, filter, count) => {
    const { searchMessage, searchMessagePage } = database.DBManager.message
    const search = { oppositeId: 'g1', contentType: [2], ...filter }
    expect((await answerOf(searchMessage, search)).result).toHaveLength(count)
    expect((await answerOf(searchMessagePage, search)).result).toHaveLength(count)
  })

  test('links are texts with an address and shared cards; with a filter, all texts and cards', async () => {
    const { message } = database.DBManager
    const [plain, address, card, file, capital] = conversation('links', 5)
    await message.insertMessage([
      plain!,
      { ...address!, matchText: 'see https://a.example' },
      { ...card!, contentType: 18, content: '{"extend":{"extend_type":"shareMessage"}}' },
      { ...file!, contentType: 4, matchText: 'https://b.example' },
      { ...capital!, matchText: 'HTTPS://c.example' },
    ])
    const found = async (search: object) => {
      const page = await message.searchLinkPage({ oppositeId: 'links', ...search })
      const { result } = await answerOf(message.searchLink, { oppositeId: 'links', ...search })
      expect(versionsOf(page.result)).toEqual(versionsOf(result).reverse())
      return versionsOf(page.result)
    }
    expect(await found({})).toEqual([2, 3])
    expect(await found({ matchText: 'links' })).toEqual([1, 3])
    expect(await message.searchLinkPage({ oppositeId: '' })).toEqual({
      result: [],
      page: { pageSize: 0, hasMore: false, nextSessionVersion: 0 },
    })
  })
})
