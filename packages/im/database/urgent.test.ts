import { afterEach, beforeEach, expect, test } from 'vitest'
import { systemClock } from '#common/clock'
import { openDatabase } from './testing/openDatabase'

const day = 24 * 60 * 60 * 1000
const now = 100 * day
let database: ReturnType<typeof openDatabase>
beforeEach(async () => {
  database = openDatabase({ clock: { ...systemClock, now: () => now } })
  const { message, urgent } = database.DBManager
  const received = { oppositeId: 'g1', type: 'groupchat', flag: 'beding', unreadNum: 1, urgentTs: now - 2 }
  await urgent.insertUrgent([
    { ...received, id: 'new', urgentTs: now - 1, senderId: '1002', unreadList: ['1001'], readList: '[]' },
    { ...received, id: 'latest' },
    { ...received, id: 'read', unreadNum: 0 },
    { ...received, id: 'sent', flag: 'ding' },
    { ...received, id: 'revoked' },
    { ...received, id: 'unknown' },
    { ...received, id: 'old', urgentTs: now - 8 * day },
  ])
  await message.insertMessage(
    ['new', 'read', 'sent', 'revoked', 'old', 'latest'].map((id, index) => ({
      id,
      content: `text ${id}`,
      contentType: id === 'revoked' ? 13 : 2,
      ts: index + 1,
      oppositeId: 'g1',
    })),
  )
})
afterEach(() => database.close())

const idsOf = (rows: { id: string }[] = []) => rows.map(({ id }) => id)
const unread = () =>
  Object.fromEntries(
    (database.rows('SELECT id, unreadNum FROM messageUrgent') as { id: string; unreadNum: number }[]).map(
      ({ id, unreadNum }) => [id, unreadNum],
    ),
  )

test('urgent messages of the last days are found with what they say', async () => {
  const { urgent } = database.DBManager
  const [first] = await urgent.queryUreadUrgent()
  expect(first).toEqual({
    id: 'new',
    oppositeId: 'g1',
    type: 'groupchat',
    unreadNum: 1,
    urgentTs: now - 1,
    senderId: '1002',
    flag: 'beding',
    unreadList: '["1001"]',
    readList: '[]',
    content: 'text new',
    contentType: 2,
    ts: 1,
    sender: '',
    sessionVersion: 0,
    receiver: '',
  })
  expect(idsOf(await urgent.queryUreadUrgent())).toEqual(['new', 'latest'])
  expect(await urgent.queryCount()).toEqual({ count: 2 })
  expect(idsOf(await urgent.queryAllUrgent())).toEqual(['latest', 'read', 'new'])
  expect(await urgent.queryAllUrgent({ flag: 'ding' })).toMatchObject([{ id: 'sent', atMe: 0 }])
  const inGroup = idsOf(await urgent.queryDigestUrgent({ oppositeId: 'g1' }))
  expect(inGroup.toSorted()).toEqual(['latest', 'new', 'revoked', 'unknown'])
  expect(idsOf(await urgent.queryUrgentByIds(['old', 'sent', 'revoked'])).toSorted()).toEqual([
    'revoked',
    'sent',
  ])
})

test('they are read one by one, by a conversation, or dropped', async () => {
  const { urgent } = database.DBManager
  await urgent.updateUrgent([{ id: 'new', unreadNum: 0, unreadList: [], readList: ['1001'] }])
  expect(await urgent.queryUrgentByIds(['new'])).toMatchObject([{ unreadList: '[]', readList: '["1001"]' }])
  await urgent.updateReadNum({ ids: ['read', 'old'], unreadNum: 3 })
  expect(unread()).toMatchObject({ new: 0, read: 3, old: 3, sent: 1 })
  await urgent.updateWithOppositeId({ oppositeId: 'g1' })
  expect(unread()).toEqual({ new: 0, latest: 0, read: 0, revoked: 0, unknown: 0, old: 0, sent: 1 })
  await urgent.deleteUrgentMessage('sent')
  expect(unread()).not.toHaveProperty('sent')
})
