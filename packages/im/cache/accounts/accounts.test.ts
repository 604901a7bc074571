import { expect, test, vi } from 'vitest'
import { createTestCache } from '../testing/testCache'

const pictures = { publicAccount: 'account.png', feedNotice: 'feed.png', workNotice: 'work.png' }

test('an id tells what kind of account it is', () => {
  const { cache } = createTestCache({ surroundings: { pictures } })
  cache.getDigestManager().updateSpaceCache([{ id: 's1', name: '空间' }])
  const cases: [id: string, expected: object][] = [
    [
      'notify_app',
      { name: '工作通知', photo: 'work.png', notifyType: 'app', multilingual: { en: 'Work Notification' } },
    ],
    [
      'pubaccount_s1_feed',
      { name: '动态通知', photo: 'feed.png', notifyType: 'feed', space: { name: '空间' } },
    ],
    ['pubaccount_s1_other', { name: '别的', photo: 'account.png', spaceId: 's1', notifyType: undefined }],
    ['pubaccount_s1_constructor', { name: '别的', notifyType: undefined }],
    ['claw_7', { name: '别的', model: 1, initial: 'bd', integrated: 'biede', pubType: undefined }],
    ['news', { name: '别的', model: 0 }],
  ]
  for (const [id, expected] of cases) {
    expect(cache.getPubAccountManager().updateCache({ id, name: '别的', messageModel: 0 })).toMatchObject(
      expected,
    )
  }
})

test('an account shows its stored name until the service has told of it, and refreshes its conversation', async () => {
  const getPubaccountById = async () => ({ id: 'news', name: '旧闻', photo: '', group: '订阅号' })
  const { cache, askedFor, callsOf, pass } = createTestCache({ database: { digest: { getPubaccountById } } })
  const accounts = cache.getPubAccountManager()
  const [infoLoaded, onDigestUpdated] = [vi.fn(), vi.fn()]
  cache.initCallbacks({ onDigestUpdated })
  const entry = cache.getDigestManager().updateCache({ id: 'news', type: 'pubaccount' })
  const account = accounts.updateCache({ id: 'news', infoLoaded })!
  await pass()
  expect([account.name, infoLoaded.mock.calls.length, askedFor('getBatchPubInfos').length]).toEqual([
    '旧闻',
    0,
    1,
  ])
  expect(cache.getDigestManager().getAll()).toMatchObject([{ name: '订阅号', length: 1 }])

  const info = { id: 'news', name: '新闻', messageModel: '1' }
  askedFor('getBatchPubInfos')[0]!.success!(info)
  expect(account).toMatchObject({ name: '新闻', model: 1, loadedInfo: true })
  expect([infoLoaded.mock.calls, onDigestUpdated.mock.calls]).toEqual([[[account]], [[entry]]])
  expect(callsOf('digest.insertPubaccount')).toEqual([info])
  accounts.updateCache({ id: 'news', name: '别的' })
  await pass(60_000)
  expect([account.name, askedFor('getBatchPubInfos').length]).toEqual(['新闻', 1])
})

test('an account that the service never tells of is asked for again after a while', async () => {
  const { cache, askedFor, pass } = createTestCache()
  const look = async (pause: number) => {
    await pass(pause)
    cache.getPubAccountManager().updateCache({ id: 'news' })
    await pass()
    return askedFor('getBatchPubInfos').length
  }
  expect([await look(0), await look(29_000), await look(2000)]).toEqual([1, 1, 2])
  askedFor('getBatchPubInfos')[1]!.error!('offline')
  expect(await look(0)).toBe(3)
})

test('assistants and agents take their names from the lists of the business service', () => {
  const { cache, callsOf } = createTestCache()
  const accounts = cache.getPubAccountManager()
  for (const id of ['ipa_1', 'ipa_2', 'news']) accounts.updateCache({ id, name: `小助${id}` })
  accounts.updatePubAccounts([
    { staffId: '1', isPermission: true, name: '张三', avatar: 'a.png' },
    { staffId: '2', name: '李四' },
    { staffId: '3', isPermission: true, name: '王五' },
  ])
  expect(accounts.get('ipa_1')).toMatchObject({ name: '张三', photo: 'a.png', initial: 'zs' })
  expect([accounts.get('ipa_2')!.name, accounts.get('ipa_3')]).toEqual(['小助ipa_2', undefined])

  accounts.updateClawPubAccounts([])
  expect(callsOf('digest.insertPubaccount')).toEqual([])
  accounts.updateClawPubAccounts([
    { id: '1', robotUserId: 'claw_1', robotName: '报表', logo: 'r.png' },
    { id: '2' },
  ])
  expect(accounts.get('claw_1')).toMatchObject({ name: '报表', photo: 'r.png', model: 1, loadedInfo: true })
  expect(callsOf('digest.insertPubaccount')).toMatchObject([
    [{ id: 'claw_1', name: '报表', type: 'pubaccount' }],
  ])

  const found = (list?: { id: string }[]) => list?.map(({ id }) => id)
  expect([
    found(accounts.querySecretary('zhangsan')),
    found(accounts.queryPubaccounts('小助')),
    accounts.queryPubaccounts(''),
  ]).toEqual([['ipa_1'], ['news'], undefined])
})

test('many accounts are asked for at once', () => {
  const { cache, askedFor, callsOf } = createTestCache()
  const accounts = cache.getPubAccountManager()
  const [success, error] = [vi.fn(), vi.fn()]
  accounts.getRemote({ ids: [], error })
  expect(error).toHaveBeenCalledOnce()
  accounts.getRemote({ ids: ['news'], success })
  const list = [{ id: 'news', name: '新闻' }]
  askedFor('getPubAccounts')[0]!.success!(list, {})
  expect([accounts.get('news')!.name, callsOf('digest.insertPubaccount')]).toEqual(['新闻', [list]])
  expect(success.mock.calls).toEqual([[]])
})
