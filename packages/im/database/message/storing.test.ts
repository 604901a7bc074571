import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { FakeClock } from '#common/testing/fakeClock'
import { conversation } from '../testing/messages'
import { openDatabase } from '../testing/openDatabase'

let database: ReturnType<typeof openDatabase>
/** With a clock that stands still nothing is cleaned up. */
beforeEach(() => void (database = openDatabase({ clock: new FakeClock() })))
afterEach(() => database.close())

const ids = () =>
  database
    .rows('SELECT id FROM newMessage ORDER BY sessionVersion')
    .map(row => Object.values(row as object)[0])
const total = () => database.DBManager.manager.readCache({ keyword: 'newMessageTotalCount' })

test('messages are stored whole and counted, and a row that comes again is replaced', async () => {
  const { message } = database.DBManager
  const [first, ...others] = conversation('g1', 3)
  expect(await message.insertMessage(first!)).toMatchObject({ changes: 1 })
  expect(await total()).toBe('1')
  expect(await message.insertMessage(others)).toMatchObject({ changes: 2 })
  await message.insertMessage({ ...first!, matchText: 'new', read: 1 })
  expect(ids()).toEqual(['g1-1', 'g1-2', 'g1-3'])
  expect(database.rows("SELECT * FROM newMessage WHERE id = 'g1-1'")).toEqual([
    { ...message.changeToMsg({ ...first!, matchText: 'new', read: 1 }), state: null },
  ])

  // The running number is an estimate. What is no number is counted anew.
  expect(await total()).toBe('4')
  await database.DBManager.manager.saveCache({ keyword: 'newMessageTotalCount', value: 'many' })
  await message.insertMessage([])
  expect(await total()).toBe('3')
})

test('a message does not take the place of one that somebody else wrote, or in another conversation', async () => {
  const { message } = database.DBManager
  const [first] = conversation('g1', 1)
  await message.insertMessage(first!)
  for (const given of [{ oppositeId: '2003' }, { senderId: '2003.zeq.drumlet' }]) {
    const other = { ...first!, ...given, content: '{"content":"换掉"}', contentType: 13 }
    await message.insertMessage(other)
    await message.insertMessage([other])
    await message.insertOrUpdateMsg([other])
  }
  const { content, contentType } = message.changeToMsg(first!)
  expect(database.rows('SELECT content, contentType FROM newMessage')).toEqual([{ content, contentType }])
})

test('of a stored message an update changes the kind, and in a list the searchable text', async () => {
  const { message } = database.DBManager
  const [stored, fresh] = conversation('g1', 2)
  await message.insertMessage({ ...stored!, read: 1 })
  const changed = { ...stored!, contentType: 13, matchText: 'new', content: 'new' }
  await message.insertOrUpdateMsg(changed)
  const row = () =>
    database.rows("SELECT contentType, matchText, content, read FROM newMessage WHERE id = 'g1-1'")
  const { matchText, content } = stored!
  expect(row()).toEqual([{ contentType: 13, matchText, content, read: 1 }])
  await message.insertOrUpdateMsg([changed, fresh!])
  expect(row()).toEqual([{ contentType: 13, matchText: 'new', content, read: 1 }])
  expect(ids()).toEqual(['g1-1', 'g1-2'])
})

test('what was read stays read, and words that were taken back stay with their writer alone', async () => {
  const { message } = database.DBManager
  const [theirs, mine] = conversation('g1', 2)
  await message.insertMessage([
    { ...theirs!, read: 1 },
    { ...mine!, sender: '1001' },
  ])
  await message.insertMessage({ ...theirs!, read: 0 })
  const rows = () =>
    database.rows('SELECT id, read, contentType, content, matchText FROM newMessage ORDER BY id')
  expect(rows()[0]).toMatchObject({ read: 1, content: theirs!.content })
  for (const { id } of [theirs!, mine!]) await message.storeRevocation({ id, revoker: '1002.zeq.drumlet' })
  const notice = { contentType: 13, matchText: '' }
  expect(rows()).toMatchObject([
    { ...notice, content: '' },
    { ...notice, content: mine!.content },
  ])
})

test('the text that was downloaded stays while its address stays', async () => {
  const { message } = database.DBManager
  const sent = { ...conversation('g1', 1)[0]!, isLargeText: 1, largeTextUrl: 'file1' }
  const text = () => database.rows('SELECT largeTextContent text FROM newMessage')
  await message.insertMessage(sent)
  await message.updateMessageInfo({ id: sent.id, largeTextContent: '"whole"' })
  await message.insertMessage([sent])
  await message.insertMsgByUregent(message.changeToMsg(sent))
  expect(text()).toEqual([{ text: '"whole"' }])
  await message.insertMessage({ ...sent, largeTextUrl: 'file2' })
  expect(text()).toEqual([{ text: '' }])
  await message.insertMessage({ ...sent, largeTextContent: '"given"' })
  expect(text()).toEqual([{ text: '"given"' }])
})

test('single columns change, but no SQL comes in with their names', async () => {
  const { message } = database.DBManager
  await message.insertMessage(conversation('g1', 2))
  const callbacks = { success: vi.fn(), error: vi.fn() }
  const revoked = { contentType: 13, revoker: '1002', atMe: 0, matchText: '' }
  await message.updateMessageInfo({ id: 'g1-1', ...revoked, ...callbacks })
  expect(callbacks.success).toHaveBeenCalledOnce()
  await message.updateMessageInfo({ id: 'g1-1', "matchText = 'x' --": 1, ...callbacks })
  expect(callbacks.error).toHaveBeenCalledOnce()
  await message.updateMessageInfo({ id: 'g1-1', content: { vlt_access_token: 'secret' } })
  expect(database.rows('SELECT contentType, matchText, content FROM newMessage')).toEqual([
    { contentType: 13, matchText: '', content: '{"vlt_access_token":""}' },
    { contentType: 2, matchText: 'g1 第2条', content: '{"content":"g1 第2条"}' },
  ])
})

test('a conversation is marked read up to a version, and loses a range or all of its messages', async () => {
  const { message } = database.DBManager
  await message.insertMessage([...conversation('g1', 30), ...conversation('g2', 1)])
  const error = vi.fn()
  await message.updateMessgeState({ oppositeId: 'g1', sessionVersion: 0, error })
  expect(error).toHaveBeenCalledExactlyOnceWith('参数不正确')
  await message.updateMessgeState({ oppositeId: 'g1', sessionVersion: 28 })
  expect(database.rows('SELECT oppositeId, count(*) n FROM newMessage WHERE read GROUP BY 1')).toEqual([
    { oppositeId: 'g1', n: 28 },
  ])
  await message.deleteMessageByRangeVersion({ oppositeId: 'g1', endVersion: 20 })
  await message.deleteMessageByRangeVersion({ oppositeId: 'g1', startVersion: 22, endVersion: 29 })
  expect(ids()).toEqual(['g2-1', 'g1-21', 'g1-30'])
  await message.deleteMsgWithId({ id: 'g1' })
  expect(ids()).toEqual(['g2-1'])
})

test('a reply summary gives way to a later one alone', async () => {
  const { message } = database.DBManager
  const success = vi.fn()
  await message.updateMessgeReply({
    data: [
      { id: 'm1', ts: 5, selfReply: true, replyMem: ['1002'], total: 1 },
      { id: 'm2', ts: 5 },
      { id: 'm3', ts: 5, selfReply: true, total: 1 },
    ],
  })
  await message.updateMessgeReply({
    data: [
      { id: 'm1', ts: 5 },
      { id: 'm2', ts: 6, total: 3 },
      { id: 'm3', ts: 6, total: 2 },
    ],
  })
  await message.getReplyInfo({ ids: ['m1', 'm2', 'm3', 'm4'], success })
  expect(success).toHaveBeenCalledExactlyOnceWith([
    { id: 'm1', ts: 5, selfReply: 1, replyMem: '["1002"]', total: 1 },
    { id: 'm2', ts: 6, selfReply: 0, replyMem: '[]', total: 3 },
    { id: 'm3', ts: 6, selfReply: 1, replyMem: '[]', total: 2 },
  ])
})

test('file digests are kept by file', async () => {
  const { message } = database.DBManager
  const digest = { fid: 'f1', messageId: 'm1', fileDigest: 'old' }
  await message.insertFileDigest({ ...digest, name: 'dropped' } as typeof digest)
  await message.insertFileDigest([
    { ...digest, fileDigest: 'new' },
    { ...digest, fid: 'f2' },
  ])
  expect(await message.queryFileDigest(['f1', 'f3'])).toEqual([{ ...digest, fileDigest: 'new' }])
})
