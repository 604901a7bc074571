/*
 * Checks the list of special follows and the list of outside contacts by their answers to the
 * service. Requests are often left open and settled by hand, so a test can let answers arrive
 * late, fail or change places. Each test has its own store and its own cache, while the spies on
 * the service are shared by the whole module.
 */
import { enableAutoUnmount, flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { pageActions } from '#common/pageActions'
import type { MemberPickerSettings } from '#common/hostedPages'
import { ServiceError, serviceApi } from '#http'
import type { PersonEntry } from '#http/requestParts'
import { createTestCache } from '#im/cache/testing/testCache'
import { recordChanged } from '#web/base'
import { inComponent } from '#web/base/testing/inComponent'
import OuterContactList from './OuterContactList.vue'
import { useSpecialFollows } from './useSpecialFollows'

enableAutoUnmount(afterEach)
let cache: ReturnType<typeof createTestCache>['cache']
// The cache gets `recordChanged` as its way to report changes, so that `tellChanges()` can reach
// the watcher inside `useSpecialFollows`.
beforeEach(() => {
  setActivePinia(createPinia())
  const page = { changed: recordChanged, changedList: recordChanged }
  cache = createTestCache({ surroundings: { page } }).cache
})

const { contacts, pile } = serviceApi
vi.spyOn(pile, 'getMyfollowMembers').mockResolvedValue(new ServiceError({ code: 1, message: '' }))
const failure = new ServiceError({ code: 500, message: '服务繁忙' })

it('ends a follow once, however often it is clicked, and adds those whom the picker did not have', async () => {
  const followed = [1, 2].map(memberId => ({ memberId, userName: `N${memberId}` }))
  const getList = vi.spyOn(contacts, 'getSpecialFollowList').mockResolvedValue({ dataList: followed })
  let answer = (_reply: unknown) => {}
  // Every call puts its own `done` into `answer`, which therefore settles the latest request.
  const toggle = vi
    .spyOn(contacts, 'interestOrCancel')
    .mockImplementation(() => new Promise(done => (answer = done)))
  const { focusList, cancel, add } = inComponent(useSpecialFollows)
  await flushPromises()
  const ids = () => focusList.value.map(({ memberId }) => memberId)

  // 1 and '1' are the same person, so the second click must not send a request while the first is
  // open: it would turn the follow on again.
  void cancel(1)
  void cancel('1')
  answer(failure)
  await flushPromises()
  expect([toggle.mock.calls.length, ids()]).toEqual([1, [1, 2]])
  // the list that still has him is late
  getList.mockReturnValueOnce(new Promise(() => {}))
  // The failure has freed the id, so this click does send a request. As the new list never
  // arrives, the result `[2]` can only come from taking the person out locally.
  void cancel(1)
  answer({})
  await flushPromises()
  expect([toggle.mock.calls.length, ids()]).toEqual([2, [2]])

  let settings: MemberPickerSettings = {}
  // An async function runs up to its first `await` during the call, so `settings` is filled as
  // soon as `add()` returns.
  vi.spyOn(pageActions, 'openWebDialog').mockImplementation(async ({ meta = {} }) => {
    settings = meta
    return { close() {} }
  })
  const addAll = vi.spyOn(contacts, 'batchAddSpecialFocus').mockResolvedValue({})
  add()
  const [known] = settings.haveSelected?.members ?? []
  expect(known).toMatchObject({ member_id: 2, isRequired: true })
  // The known one is marked as required and left out. The other two show both spellings of the id,
  // a string and a number, and end up as '7,8'.
  settings.onConfirm?.({ members: [{ ...known }, { memberId: '7' }, { member_id: 8 }] })
  expect(addAll).toHaveBeenCalledWith({ memberIds: '7,8' })
})

it('follows what a name card changes', async () => {
  const [ann, bea] = [1, 2].map(memberId => ({ memberId, userName: `N${memberId}` }))
  const getList = vi.spyOn(contacts, 'getSpecialFollowList')
  const { focusList } = inComponent(useSpecialFollows)
  // One follow, then one more, then none. The service has to know each state before
  // `tellChanges()`, because the change makes the composable read the list again.
  for (const dataList of [[ann!], [ann!, bea!], []]) {
    getList.mockResolvedValue({ dataList })
    cache.getRosterManager().updateFollowCache(dataList.map(({ memberId }) => String(memberId)))
    cache.tellChanges()
    await flushPromises()
    expect(focusList.value).toEqual(dataList)
  }
})

it('shows nobody under the name of another kind of partners', async () => {
  const kinds = ['a', 'b'].map(cateId => ({ cateId, cateName: `kind ${cateId}`, count: 1 }))
  vi.spyOn(contacts, 'getOutUserTypes').mockResolvedValue({ dataList: kinds })
  // Holds the open request of each kind under its id, so that they can be answered in any order.
  const answers = new Map<string, (reply: PersonEntry[] | Promise<never>) => void>()
  vi.spyOn(contacts, 'getOutUserByType').mockImplementation(
    ({ userType }) => new Promise(done => answers.set(userType, done)),
  )
  const page = mount(OuterContactList, {
    global: {
      stubs: {
        PeopleList: {
          props: ['people'],
          template: '<p class="people">{{ people.map(one => one.userName).join() }}</p>',
        },
      },
    },
  })
  await flushPromises()
  const click = (text: string) =>
    page
      .findAll('button')
      .find(button => button.text().includes(text))!
      .trigger('click')
  // The kind named behind the slash of the heading, and the names listed, or `false` where there
  // is no list.
  const shown = () => [
    page.get('h2').text().split('/')[1],
    page.find('.people').exists() && page.get('.people').text(),
  ]

  await click('kind a')
  await click('外部联系人')
  await click('kind b')
  // Bea's kind is open and answered first; the late answer for the kind that was left must not
  // replace her.
  answers.get('b')!([{ memberId: 2, userName: 'Bea' }])
  answers.get('a')!([{ memberId: 1, userName: 'Ann' }])
  await flushPromises()
  expect(shown()).toEqual(['kind b', 'Bea'])
  await click('外部联系人')
  await click('kind a')
  // Resolving with a rejected promise makes the request itself throw, unlike a `ServiceError`,
  // which arrives as a reply. The page must show the failure and no names from before.
  answers.get('a')!(Promise.reject(new Error('offline')))
  await flushPromises()
  expect([shown(), page.text()]).toEqual([['kind a', false], expect.stringContaining('加载失败')])
})
