import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import type { ParsedMessage } from '#im/client'
import { openDatabase } from '#im/database/testing/openDatabase'
import { conversation } from '#im/database/testing/messages'
import { KWIMCache } from '../..'
import { createTestCache } from '../../testing/testCache'
import type { HistoryAnswer, HistoryRequest, RowsByConversation } from '../records'

let world: ReturnType<typeof createTestCache>
let messages: ReturnType<typeof KWIMCache.getMessageManager>
let local: ReturnType<typeof openDatabase>

beforeEach(() => {
  local = openDatabase()
  world = createTestCache({ DBManager: local.DBManager })
  messages = KWIMCache.getMessageManager()
})
afterEach(() => local.close())

const store = (id: string, count: number, from = 1) =>
  local.DBManager.message.insertMessage(conversation(id, count).slice(from - 1))

const inList = (id: string, sessionVersion: number, readedVersion = 0) =>
  KWIMCache.getDigestManager().updateCache({ id, type: 'groupchat', sessionVersion, readedVersion })!

const remote = (n: number, given: Partial<ParsedMessage> = {}): ParsedMessage => ({
  id: `g1-${n}`,
  type: 'groupchat',
  from: { room: 'g1', roster: '1002' },
  to: '1001',
  dateline: n * 1000,
  sessionVersion: n,
  data: { content: `${n}`, contentType: 2, dateline: n * 1000 },
  deleteMsg: false,
  ...given,
})

/** What the page gets, or "error" and the reason. */
const load = (request: Partial<HistoryRequest> = {}) =>
  new Promise<HistoryAnswer | ['error', unknown?]>((success, error) => {
    const failed = (...reason: unknown[]) => success(['error', ...reason] as ['error', unknown])
    messages
      .getHistoryMessage({ id: 'g1', type: 'groupchat', size: 20, success, error: failed, ...request })
      .catch(error)
  })

const versions = () => messages.getMessageList('g1').map(({ sessionVersion }) => sessionVersion)

describe('a page of a conversation', () => {
  test.each<[string, [count: number, from?: number], Partial<HistoryRequest>, number[] | undefined]>([
    ['all of it', [60], { startVersion: 40, endVersion: 60 }, [41, 60]],
    ['the newest messages', [60], {}, [41, 60]],
    ['the first message', [8], {}, [1, 8]],
    ['the beginning, though the page asks for more', [8], { startVersion: -12, endVersion: 8 }, [1, 8]],
    ['only a part of it', [60, 46], { startVersion: 40, endVersion: 60 }, undefined],
    ['nothing', [0], {}, undefined],
  ])('comes from the local table when that has %s', async (_, stored, range, loaded) => {
    await store('g1', ...stored)
    inList('g1', 60, 50)
    world.answers.chat.getHistoryMessage = ({ success }) => success?.({ list: [remote(60), remote(59)] }, [])
    const answer = await load(range)
    const [first, last] = [versions()[0], versions().at(-1)]
    if (loaded) {
      expect([answer, first, last]).toEqual([{}, ...loaded])
      expect(world.askedFor('getHistoryMessage')).toEqual([])
    } else {
      expect([answer, versions()]).toMatchObject([
        { remoteList: [{ id: 'g1-59' }, { id: 'g1-60' }] },
        [59, 60],
      ])
      expect(world.askedFor('getHistoryMessage')).toMatchObject([{ size: 20, ...range, readedVersion: 50 }])
    }
    expect(KWIMCache.getDigestManager().getConversation('g1')?.minVersion).toBe(first)
  })

  test('shows what is stored of it while the service is slow', async () => {
    await store('g1', 60, 46)
    inList('g1', 60)
    const shown: number[][] = []
    world.answers.chat.getHistoryMessage = ({ error }) => error?.()
    const answer = await load({ partly: () => void shown.push(versions()) })
    expect([answer, shown.length, shown[0]?.[0], shown[0]?.length]).toEqual([['error'], 1, 46, 15])
  })

  test('knows which of its messages are read', async () => {
    await store('g1', 20)
    inList('g1', 20, 15)
    await load()
    expect(messages.getMessageList('g1').filter(({ readed }) => !readed)).toHaveLength(5)
  })

  test('ends with an error when there is nothing to load, or the service fails', async () => {
    expect([inList('g1', 0), await load()]).toMatchObject([{}, ['error']])
    expect(local.calls.filter(({ sql }) => sql.includes('FROM newMessage'))).toEqual([])
    inList('g1', 5)
    world.answers.chat.getHistoryMessage = ({ error }) => error?.('offline')
    expect(await load()).toEqual(['error', 'offline'])
  })

  test('does not show up for the next user', async () => {
    await store('g1', 20)
    inList('g1', 20)
    const answer = load()
    KWIMCache.destory()
    expect([await answer, messages.length]).toEqual([['error'], 0])
  })

  test('brings who has answered, what is in files, and who should be back', async () => {
    const mention = { id: 'm', sessionVersion: 9, content: '{"content":"@","atuser":["1003"]}' }
    const content = '{"content":{"fid":"f1","name":"a.pdf","type":"pdf","size":1}}'
    const file = { id: 'f', sessionVersion: 10, contentType: 4, content }
    const [row] = conversation('g1', 1)
    await local.DBManager.message.insertMessage([
      { ...row!, ...mention },
      { ...row!, ...file },
    ])
    await local.DBManager.message.updateMessgeReply({
      data: [{ id: 'm', ts: 5, replyMem: ['1003@im.test'] }],
    })
    KWIMCache.getConfig().SUMMARY_SUPPORTED_FILE_TYPE = ['pdf']
    KWIMCache.getConfig().SUMMARY_FILE_SIZE_LIMIT = 10
    KWIMCache.getGroupManager().updateCache({ id: 'g1', superFlag: 1, groupType: 1, ytenantId: 't1' })
    KWIMCache.getRosterManager().updateCache({ id: '1002', workStatus: { endTime: 1 } })
    world.answers.chat.getFileDigest = ({ success }) => success?.({ data: [{ fid: 'f1', summary: '三点' }] })
    const updateWorkStatus = vi.fn()
    inList('g1', 10)
    await load({ startVersion: 8, endVersion: 10, size: 2, updateWorkStatus })
    // with the page, as they take a line of their own
    expect(messages.get('m')?.replyInfo?.atMembers).toMatchObject([{ id: '1003' }])

    await vi.waitFor(() => expect(updateWorkStatus).toHaveBeenCalled())
    expect(messages.get('f')?.data.content).toMatchObject({ fileDigest: '三点' })
    expect(updateWorkStatus.mock.calls).toEqual([[['1002']]])
    expect(world.askedFor('getMessageStatRead')).toMatchObject([
      { id: 'g1', startVersion: 8, endVersion: 10 },
    ])
    await world.pass()
    await messages.queryFileDigest({ f1: 'f' })
    expect(world.askedFor('getFileDigest')).toMatchObject([{ fids: ['f1'], ytenantId: 't1' }])
  })
})

describe('a conversation that is not in the list', () => {
  beforeEach(() => {
    world.answers.chat.getDigestVersion = ({ ids, success }) =>
      success?.({ [ids[0]!]: { sessionVersion: 3, readVersion: 2 } })
  })

  test('gets a row, and its newest messages', async () => {
    const from = { type: 'chat', from: '1002', to: '1001' } as const
    const list = [3, 2].map(n => remote(n, from))
    await local.DBManager.message.insertDeleteMsg('g1-2')
    world.answers.chat.getHistoryMessage = ({ success }) =>
      success?.({ list, contactReadVersion: 1 }, [{ sessionVersion: 3, ts: 3000 }, { sessionVersion: 2 }])
    const answer = (await load({ id: '1002', type: 'chat' })) as HistoryAnswer
    expect(answer.offline).toBe(false)
    expect(answer.history?.map(({ id, readed, deleteMsg }) => [id, readed, deleteMsg])).toEqual([
      ['g1-3', true, false],
      ['g1-2', true, true],
    ])
    const entry = KWIMCache.getDigestManager().getConversation('1002')
    expect(entry).toMatchObject({ sessionVersion: 3, contactReadedVersion: 3 })
    await world.pass()
    expect(local.rows('SELECT * FROM digest')).toMatchObject([
      {
        id: '1002',
        jid: '1002.zeq.drumlet@im.test',
        sessionVersion: 3,
        contactReadedVersion: 1,
        state: 'exists',
      },
    ])
  })

  test('has come to its end when the service has no messages', async () => {
    world.answers.chat.getHistoryMessage = ({ success }) => success?.({ list: [] }, [])
    expect(await load()).toEqual(['error', { isEnd: true }])
  })
})

describe('several conversations at once', () => {
  const rows = (answer: RowsByConversation) =>
    Object.fromEntries(
      Object.entries(answer).map(([id, list]) => [id, list.map(({ sessionVersion }) => sessionVersion)]),
    )
  const answerOf = (ask: (success: (answer: RowsByConversation) => void) => void) =>
    new Promise(done => ask(answer => done(rows(answer))))

  test('ask the service once, for those that are not stored', async () => {
    await store('g1', 5)
    await store('g2', 5, 4)
    await store('g3', 5, 5)
    inList('g2', 5, 2)
    world.answers.chat.getRemoteMsgByBatch = ({ success }) =>
      success?.({ g2: [{ id: 'x', sessionVersion: 3 }] })
    const list = ['g1', 'g2', 'g3'].map(chatId => ({
      chatId,
      startVersion: 2,
      endVersion: 5,
      type: 'groupchat' as const,
    }))
    const answer = await answerOf(success => void messages.getMsgByBatch({ list, success }))
    expect(answer).toEqual({ g1: [3, 4, 5], g2: [3], g3: [] })
    const address = 'g2.zeq.drumlet@conference.im.test'
    const [asked, ...others] = world.askedFor('getRemoteMsgByBatch')
    expect(asked?.list.map(({ chatId }) => chatId)).toEqual([address, address.replace('g2', 'g3')])
    expect([asked?.readedVersions?.[address], others]).toEqual([2, []])

    // what could not be read is not empty
    world.answers.chat.getRemoteMsgByBatch = ({ error }) => error?.(new Error('busy'))
    const rest = await answerOf(success => void messages.getMsgByBatch({ list, success }))
    expect(rest).toEqual({ g1: [3, 4, 5] })
  })

  test('keep what was said today', async () => {
    const now = world.clock.now()
    const midnight = new Date(now).setHours(0, 0, 0, 0)
    const latest = (id: string, dateline: number) => ({
      ...remote(3),
      id,
      dateline,
      from: { room: id, roster: '1002' },
    })
    messages.updateCache(latest('g1', midnight - 1))
    messages.updateCache(latest('g2', now))
    await store('g2', 3)
    const fetched = [{ id: 'g2-3', sessionVersion: 3, dateline: now }]
    world.answers.chat.getRemoteTodayMsgByBatch = ({ success }) => success?.({ g2: fetched })
    const list = ['g1', 'g2', 'none'].map(chatId => ({ chatId, type: 'groupchat' as const }))
    for (let time = 1; time <= 2; time++) {
      const answer = await answerOf(success => void messages.getTodayByBatch({ list, success }))
      expect(answer).toEqual({ g1: [], g2: [3] })
    }
    expect(world.askedFor('getRemoteTodayMsgByBatch')).toHaveLength(1)
  })
})

test('the last week tells what is meant for the user, and what followed people wrote', async () => {
  const now = world.clock.now()
  const rows = conversation('g1', 4).map((row, index) => ({
    ...row,
    ts: now - index * 1000,
    read: index % 2,
    senderId: '1002.zeq.drumlet',
    content: '{"content":"x","atuser":["1001"]}',
  }))
  rows[3]!.ts = now - 8 * 86_400_000
  await local.DBManager.message.insertMessage(rows)
  const ids = (list: { id: string }[]) => list.map(({ id }) => id)
  const mentions = await messages.getAtMeMessage()
  expect([ids(mentions.unread), ids(mentions.read), messages.length]).toEqual([['g1-1', 'g1-3'], ['g1-2'], 0])

  expect([await messages.hasUnreadAtMe(), await messages.hasUnreadFollow()]).toEqual([true, false])
  await local.DBManager.digest.insertFollowMember([{ memberId: '1002' }])
  messages.updateCache({ ...remote(9), id: 'chat', type: 'chat', from: '1002', dateline: now + 1 })
  const followed = await new Promise<typeof mentions>(success => void messages.getFollowMessage({ success }))
  expect([ids(followed.unread), ids(followed.read)]).toEqual([['chat', 'g1-1', 'g1-3'], ['g1-2']])
  await local.dbClient.execUpdate('UPDATE newMessage SET read = 1', {})
  expect(await messages.hasUnreadFollow()).toBe(true)
})

test('a live card that the service does not know can be loaded again', () => {
  messages.updateCache(remote(1))
  messages.updateCache(remote(2))
  world.answers.chat.getMessageLiveCardInfo = ({ success }) => success?.([{ id: 'c1', title: '审批' }])
  messages.updateMessageLiveInfo({ liveCardRequestIdRecord: { c1: 'g1-1', c2: 'g1-2' } })
  expect(messages.getMessageList('g1')).toMatchObject([
    { liveCardLoadState: 'loaded', liveCardInfo: { title: '审批' } },
    { liveCardLoadState: 'error' },
  ])
})

test('a live card keeps its newest state when an earlier answer comes late', () => {
  messages.updateCache(remote(1))
  const answers: ((state: string) => void)[] = []
  world.answers.chat.getMessageLiveCardInfo = ({ success }) =>
    void answers.push(state => success?.([{ id: 'c1', state }]))
  for (let asked = 0; asked < 2; asked++) {
    messages.updateMessageLiveInfo({ liveCardRequestIdRecord: { c1: 'g1-1' } })
  }
  answers[1]!('已完成')
  answers[0]!('审批中')
  expect(messages.get('g1-1')).toMatchObject({
    liveCardLoadState: 'loaded',
    liveCardInfo: { state: '已完成' },
  })
})
