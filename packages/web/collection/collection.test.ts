import { type MockInstance, afterEach, beforeEach, describe, expect, it, test, vi } from 'vitest'
import { effectScope, nextTick } from 'vue'
import { pageActions } from '#common/pageActions'
import { ServiceError, serviceApi } from '#http'
import type { CollectionRecord } from '#http/collection'
import { KWIMCache } from '#im/cache'
import { messageStage } from '#web/message/testing/messageStage'
import { readOn } from '#web/shared/paging/testing/readOn'
import { readFavourite } from './favourite'
import { entriesOf } from './menu/entries'
import { forward } from './menu/forward'
import { useCollections } from './useCollections'

beforeEach(() => void messageStage())
afterEach(() => vi.restoreAllMocks())

const saved = (kind: number, message: unknown, given: Partial<CollectionRecord> = {}): CollectionRecord => ({
  id: '1',
  objId: 'm1',
  objType: 170,
  favType: kind,
  favMid: '1002',
  favName: '李四',
  favAvatar: '',
  memberId: '1001',
  content: '',
  created: 1,
  extra: JSON.stringify({
    chatId: '1002',
    chatType: 'chat',
    content: typeof message === 'string' ? message : JSON.stringify(message),
  }),
  ...given,
})

const chatOf = (chatId: string, chatType: string) => JSON.stringify({ chatId, chatType, content: '{}' })

test.each([
  ['JSON in JSON in JSON', saved(5, { extend: '{"url":"http://a"}' }), { extend: { url: 'http://a' } }],
  ['plain words', saved(6, '周五见'), { data: { content: '周五见' }, isUnreadable: false }],
  ['words that look like a number', saved(6, '20261224'), { data: { content: '20261224' } }],
  ['nothing but its line', saved(6, '', { extra: '', content: '周五见' }), { data: { content: '周五见' } }],
  ['what a claw sent', saved(5, {}, { extra: chatOf('claw_7', 'pubaccount') }), { entityType: 2 }],
  ['a group that is gone', saved(5, {}, { extra: chatOf('g0', 'groupchat') }), { entityType: 2 }],
  ['a public account', saved(5, {}, { extra: chatOf('p1', 'pubaccount') }), { entityType: undefined }],
  ['no JSON', saved(6, '', { extra: '{' }), { isUnreadable: true }],
  ['no message', saved(6, '', { extra: '{"chatId":"1"}' }), { isUnreadable: true }],
])('reads a favourite of %s', async (_name, record, expected) => {
  expect(await readFavourite(record)).toMatchObject(expected)
})

const paper = { fid: 'f', name: 'a.docx', type: 'DOCX', fileEdit: true }
test.each([
  [1, {}, []],
  [2, { content: { path: 'p' } }, ['转发', '另存为', '复制']],
  [2, { content: { path: 'p', isSticker: true } }, ['转发']],
  [3, { content: { path: 'p' } }, []],
  [5, { extend: { extend_type: 'shareMessage' } }, ['转发']],
  [6, { content: '周五见' }, ['转发', '复制']],
  [7, { content: paper }, ['转发', '另存为', '在线编辑']],
  [7, { content: { ...paper, fileEdit: false } }, ['转发', '另存为']],
  [8, { title: '记录' }, ['转发']],
])('offers for kind %i with %j: %j', async (kind, message, names) => {
  expect(entriesOf(await readFavourite(saved(kind, message))).map(({ name }) => name)).toEqual(names)
})

describe('the list', () => {
  let server: CollectionRecord[]
  const shown = () => list.data.value.map(({ saved: { id } }) => Number(id))
  const numbers = (count: number) => Array.from({ length: count }, (_, index) => index + 1)
  const wanted = { category: 'all_collection', keyword: undefined as string | undefined }
  let list: ReturnType<typeof useCollections>
  let ask: MockInstance<typeof serviceApi.collection.getCollections>

  beforeEach(async () => {
    server = numbers(33).map(id => saved(6, `第 ${id} 条`, { id: String(id) }))
    ask = vi
      .spyOn(serviceApi.collection, 'getCollections')
      .mockImplementation(async ({ pageNum, pageSize }) =>
        server.slice((pageNum - 1) * pageSize, pageNum * pageSize),
      )
    list = effectScope().run(() => useCollections(() => wanted))!
    list.restart()
    await readOn(list, 0)
  })

  it('hides nothing when some of the first were removed', async () => {
    for (const favourite of list.data.value.slice(2, 5)) {
      server = server.filter(({ id }) => id !== favourite.saved.id)
      list.drop(favourite)
    }
    await readOn(list)
    expect(shown()).toEqual(numbers(33).filter(id => id < 3 || id > 5))
  })

  it('asks again for a page that failed', async () => {
    vi.useFakeTimers()
    ask.mockResolvedValueOnce(new ServiceError({ code: 500, message: '服务繁忙' }) as never)
    list.loadMore()
    await vi.advanceTimersByTimeAsync(60_000)
    vi.useRealTimers()
    await readOn(list)
    expect(shown()).toEqual(numbers(33))
  })

  it('takes no answer to a category that was left', async () => {
    let answer = (_page: CollectionRecord[]) => {}
    ask.mockReturnValueOnce(new Promise(resolve => (answer = resolve)) as never)
    list.restart()
    server = server.slice(20)
    list.restart()
    await readOn(list, 0)
    answer([saved(3, 'late', { id: '99' })])
    await nextTick()
    expect(shown()).toEqual(numbers(33).slice(20))
  })
})

describe('sent on', () => {
  const targets = ['1002', '1003', '1004'].map(id => ({ member_id: id, type: 'chat', name: id }))

  it('is counted by those who got it', async () => {
    pageActions.pickForwardTargets.ownedBy(async () => async () => targets)
    pageActions.sendForwardNote.ownedBy(async () => async () => {})
    const send = vi
      .spyOn(KWIMCache.getMessageManager(), 'forwardMessage')
      .mockImplementation(({ to, success, error }) => (to === '1003' ? error?.() : success?.({} as never)))
    await forward(await readFavourite(saved(6, { content: '周五见' })))
    expect(send.mock.calls[0]?.[0]).toMatchObject({
      message: { data: { contentType: 2, content: '周五见' } },
    })
    await vi.waitFor(() => expect(document.body.textContent).toContain('共2个会话'))

    // a relay stays with its group
    const customData = { isSolitaire: true, title: '#接龙', solitaireList: [{ content: '赵六' }] }
    await forward(await readFavourite(saved(6, { content: '#接龙', extend: JSON.stringify({ customData }) })))
    const data = { contentType: 2, content: '#接龙\n\n1、赵六' }
    expect(send.mock.lastCall?.[0].message).toEqual({ data })
  })

  it('goes as a record made of the saved packets when the cache has lost the messages', async () => {
    pageActions.validateFilesForAction.ownedBy(async () => async () => ({}))
    const merge = vi.fn(async () => [])
    pageActions.mergeForwardWithFiles.ownedBy(async () => merge as never)
    const packet = {
      id: 'p1',
      from: '1002',
      to: '1001',
      type: 'chat',
      contentType: 2,
      content: '{"content":"早"}',
    }
    await forward(await readFavourite(saved(8, { title: '记录', messages: [packet] })))
    expect(merge).toHaveBeenCalledWith(
      expect.objectContaining({ id: 'm1', messages: [KWIMCache.getMessageManager().get('p1')] }),
    )
    expect(KWIMCache.getMessageManager().get('p1')?.data.content).toBe('早')
  })
})
