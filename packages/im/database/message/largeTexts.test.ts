/*
 * Follows texts too long for their message from the request for the file to the stored row and the
 * event that tells of it. A fake `http` keeps each request open until the test answers or fails
 * it, so stores, reads and deletions can be placed before, between or after answers. The tests
 * count requests to show when a text is fetched again, and read the row to show what was kept.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { $eventbus } from '#common/eventbus'
import { FakeClock } from '#common/testing/fakeClock'
import type { DatabaseHost } from '../host'
import { conversation } from '../testing/messages'
import { openDatabase } from '../testing/openDatabase'

/** The file server: requests wait here until the test answers them. */
const requests: {
  url: string
  signal?: AbortSignal
  answer(data: unknown, status?: number): void
  fail(): void
}[] = []
const http = {
  get: (url: string, { signal }: { signal?: AbortSignal } = {}) =>
    new Promise<unknown>((resolve, reject) => {
      // Without this rejection an aborted request would stay open for ever.
      signal?.addEventListener('abort', () => reject(new Error('canceled')))
      requests.push({
        url,
        signal,
        answer: (data, status = 200) => resolve({ status, headers: {}, data }),
        fail: () => reject(new Error('500')),
      })
    }),
} as DatabaseHost['http']

let database: ReturnType<typeof openDatabase>
const downloaded = vi.fn()
beforeEach(() => {
  database = openDatabase({ http, getFileUrl: path => `https://files.example/${path}` })
  $eventbus.$on('messageContentDownloaded', downloaded)
})
afterEach(() => {
  $eventbus.$off('messageContentDownloaded')
  downloaded.mockReset()
  // Emptied in place, since `http` pushes into this same array.
  requests.length = 0
  database.close()
})

const [sent] = conversation('g1', 1, { isLargeText: 1, largeTextUrl: 'file1' })
/**
 * The second argument says by message id whether a text is to be fetched, and from where.
 */
const store = (url: string, enable = true) =>
  database.DBManager.message.insertMessage({ ...sent!, largeTextUrl: url }, { [sent!.id]: { enable, url } })
/**
 * Gives work in the background time to happen, mainly where the test expects that nothing more
 * comes and has no result to wait for.
 */
const settle = () => new Promise(done => setTimeout(done, 20))
const stored = () => database.rows('SELECT largeTextUrl url, largeTextContent text FROM newMessage')

test('a long text is fetched once, stored without the access token, and told', async () => {
  await store('file1')
  await store('file1')
  await settle()
  expect(requests.map(({ url }) => url)).toEqual(['https://files.example/file1'])

  const body = { content: '很长', contentType: 2, robotBusiness: { vlt_access_token: 'secret' } }
  requests[0]!.answer(body)
  await vi.waitFor(() => expect(downloaded).toHaveBeenCalledOnce())
  // The token is emptied in the stored text, while the event carries the body as it was fetched.
  const text = '{"content":"很长","contentType":2,"robotBusiness":{"vlt_access_token":""}}'
  expect(stored()).toEqual([{ url: 'file1', text }])
  const changedMsg = expect.objectContaining({ id: 'g1-1', oppositeId: 'g1', largeTextContent: text })
  expect(downloaded).toHaveBeenCalledWith({ data: body, changedMsg })

  // The text is stored by now, so storing the message again asks for nothing, and `matchText`
  // holds the words of the long text.
  await store('file1')
  await settle()
  expect(requests).toHaveLength(1)
  expect(database.rows('SELECT matchText FROM newMessage')).toEqual([{ matchText: '很长' }])
})

test('a text that could not be had is asked for again, and when its message is read', async () => {
  database.close()
  const clock = new FakeClock()
  database = openDatabase({ http, clock, getFileUrl: path => path })
  // The promise is awaited after the clock has been moved on, as time passes here through
  // `advance`.
  const completion = store('file1')
  clock.advance(100)
  await completion
  await vi.waitFor(() => expect(requests).toHaveLength(1))
  requests[0]!.fail()
  await settle()
  clock.advance(500)
  expect(requests).toHaveLength(2)
  // Status 204 brings no text. No further request follows until the message is read.
  requests[1]!.answer('', 204)
  await settle()

  const { message } = database.DBManager
  const read = async () => message.completeTexts((await message.getMessageByIds({ ids: [sent!.id] })) ?? [])
  await read()
  // The second read finds the request of the first still open and adds none.
  await read()
  expect(requests).toHaveLength(3)
  requests[2]!.answer('whole')
  await vi.waitFor(() => expect(stored()).toEqual([{ url: 'file1', text: '"whole"' }]))
  await read()
  expect(requests).toHaveLength(3)
})

test('a text that could not be stored is fetched again when its message is read', async () => {
  await store('file1')
  await vi.waitFor(() => expect(requests).toHaveLength(1))
  const { connection } = database.engine
  // The message is already inserted, so the trigger stops just the update that would write the
  // text.
  connection.exec("CREATE TRIGGER full BEFORE UPDATE ON newMessage BEGIN SELECT raise(ABORT, 'full'); END")
  requests[0]!.answer('whole')
  await settle()
  connection.exec('DROP TRIGGER full')

  const { message } = database.DBManager
  message.completeTexts((await message.getMessageByIds({ ids: [sent!.id] })) ?? [])
  // No waiting is needed: `completeTexts` sends its request before it returns.
  expect(requests).toHaveLength(2)
  requests[1]!.answer('whole')
  await vi.waitFor(() => expect(stored()).toEqual([{ url: 'file1', text: '"whole"' }]))
})

test('a new address takes the place of the old one, whose text comes too late', async () => {
  await store('file1')
  await vi.waitFor(() => expect(requests).toHaveLength(1))
  // Another address for the same message aborts the open request; the same address again, below,
  // leaves the new one running.
  await store('file2')
  await vi.waitFor(() => expect(requests).toHaveLength(2))
  expect(requests[0]!.signal!.aborted).toBe(true)
  await store('file2')
  await settle()
  expect(requests).toHaveLength(2)
  requests[1]!.answer('new')
  await vi.waitFor(() => expect(stored()).toEqual([{ url: 'file2', text: '"new"' }]))
})

test('nothing is fetched for a whole message, nor stored for a deleted one or after a failure', async () => {
  await store('file1', false)
  await settle()
  expect(requests).toHaveLength(0)

  await store('file1')
  await vi.waitFor(() => expect(requests).toHaveLength(1))
  // The body of a 204 is not stored, and the next store of the message asks anew.
  requests[0]!.answer('gone', 204)
  await settle()
  expect(stored()).toEqual([{ url: 'file1', text: '' }])

  await store('file1')
  await vi.waitFor(() => expect(requests).toHaveLength(2))
  // `g1` is the conversation, so its message goes while the request is open. The late answer then
  // neither brings the row back nor raises the event.
  await database.DBManager.message.deleteMsgWithId({ id: 'g1' })
  requests[1]!.answer('late')
  await settle()
  expect(stored()).toEqual([])
  expect(downloaded).not.toHaveBeenCalled()
})
