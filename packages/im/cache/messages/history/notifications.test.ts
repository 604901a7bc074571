import { expect, test } from 'vitest'
import { KWIMCache } from '../..'
import { createTestCache } from '../../testing/testCache'

const account = 'notify_app'

const notification = (n: number) => ({
  id: `m${n}`,
  type: 'pubaccount' as const,
  from: { room: account, roster: '' },
  to: '1001',
  dateline: n,
  status: 'unread',
  data: { content: `通知${n}`, contentType: 2, dateline: n, extend: { notifyId: `n${n}` } },
})

test('older notifications come page by page, below the newest one that the list shows', () => {
  const world = createTestCache()
  const messages = KWIMCache.getMessageManager()
  const entry = KWIMCache.getDigestManager().updateCache({ id: account, type: 'pubaccount', dateline: 9 })
  const page = (dateline: number | undefined, ...list: number[]) => {
    world.answers.chat.getNotifyHistoryByTs = ({ success }) =>
      success?.({ list: list.map(notification), unread: 3 })
    let loaded: string[] | undefined
    messages.getRemoteNotify({
      id: account,
      status: 'unread',
      size: 2,
      dateline,
      success: ({ history }) => (loaded = history.map(({ id }) => id)),
    })
    return [loaded, messages.isHistoryEnd(account, 'unread')]
  }
  expect(page(undefined, 4, 3)).toEqual([['m3', 'm4'], false])
  expect(page(3, 2)).toEqual([['m2'], true])
  expect(messages.getMessageList(account, 'unread').map(({ id }) => id)).toEqual(['m2', 'm3', 'm4'])
  expect(messages.isHistoryEnd(account, 'read')).toBe(false)
  expect(entry).toMatchObject({ digest: '通知4', unreadNum: 3 })
  expect(world.askedFor('getNotifyHistoryByTs').slice(1)).toMatchObject([{ ts: 9 }, { ts: 3 }])

  messages.removeMessageList(account)
  expect(messages.isHistoryEnd(account, 'unread')).toBe(false)
})
