import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { effectScope } from 'vue'
import { saveUserSettings } from '#common/storedSettings'
import { createTestCache } from '#im/cache/testing/testCache'
import { connectStore } from '#web/base/store/connectStore'
import { recordChanged, useUserStore } from '#web/base'
import { forgetAnsweredRequests, useFriendRequests, useSeenRequests } from '#web/shared/friendRequests'
import { letterSections } from './letterSections'
import { useFriendRequestList } from './useFriendRequestList'

it('puts names under their letters as they are read, and those without one last', () => {
  const names = [
    '3M',
    'bob',
    '张三',
    '',
    'Bob',
    '张三3',
    "O'Neil",
    '单雄信',
    '曾国藩',
    'alice',
    '安琪',
    '张㐂',
    '阿宝',
  ]
  const sections = letterSections(names.map(name => ({ name })))
  expect(sections.map(({ letter, list }) => `${letter} ${list.map(({ name }) => name).join()}`)).toEqual([
    'A 阿宝,安琪,alice',
    'B bob,Bob',
    "O O'Neil",
    'S 单雄信',
    'Z 曾国藩,张三',
    '# ,3M,张三3,张㐂',
  ])
})

let world: ReturnType<typeof createTestCache>
let scope: ReturnType<typeof effectScope>
beforeEach(() => {
  setActivePinia(createPinia())
  connectStore()
  world = createTestCache({
    surroundings: { page: { changed: recordChanged, changedList: recordChanged } },
  })
  scope = effectScope()
})
afterEach(() => scope.stop())

const asks = (id: string) =>
  world.cache.getRosterManager().updateCache({ id, name: `N${id}`, subscription: 'none', recv: 1 })
const becomesFriend = (id: string) =>
  world.cache.getRosterManager().updateCache({ id, subscription: 'both', recv: 0 })
const seen = () => useUserStore().userSetting.readedFriendRecv

it('counts requests that nobody has looked at, also after a seen one was answered elsewhere', async () => {
  const badge = scope.run(() => (useSeenRequests(), useFriendRequests()))!
  for (const id of ['1', '2', '3']) asks(id)
  await world.pass(16)
  saveUserSettings({ readedFriendRecv: 2 })
  expect(badge.value).toBe(1)
  becomesFriend('1')
  await world.pass(16)
  expect([seen(), badge.value]).toEqual([1, 1])
  becomesFriend('3')
  await world.pass(16)
  expect([seen(), badge.value]).toEqual([1, 0])
  asks('4')
  await world.pass(16)
  expect(badge.value).toBe(1)
  // contacts that are loaded anew, or another session, say nothing of what was seen
  world.cache.getRosterManager().destory()
  asks('5')
  await world.pass(16)
  expect(seen()).toBe(1)

  saveUserSettings({ readedFriendRecv: 3 })
  forgetAnsweredRequests()
  expect(seen()).toBe(1)
})

it('lists requests with the newest first, marks them as seen, and lets agreed ones go', async () => {
  const { requests, isLoading, agree } = scope.run(useFriendRequestList)!
  const ids = () => requests.value.map(({ id }) => id)
  saveUserSettings({ readedFriendRecv: 2 })
  await world.pass(200)
  expect([ids(), isLoading.value, seen()]).toEqual([[], true, 2])
  for (const id of ['1', '2']) asks(id)
  world.cache.getRosterManager().friendsLoaded()
  await world.pass(16)
  await world.pass(200)
  expect([ids(), isLoading.value, seen()]).toEqual([['2', '1'], false, 2])
  asks('3')
  await world.pass(16)
  await world.pass(200)
  expect([ids(), seen()]).toEqual([['2', '1'], 2])
  agree('2')
  await world.pass(200)
  expect([ids(), seen(), world.askedFor('approveSubscribe')]).toEqual([['3', '1'], 2, ['2']])
})
