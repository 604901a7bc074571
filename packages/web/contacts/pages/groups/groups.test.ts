import { enableAutoUnmount, flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { ServiceError, serviceApi } from '#http'
import { createTestCache } from '#im/cache/testing/testCache'
import { inComponent } from '#web/base/testing/inComponent'
import { readOn } from '#web/shared/paging/testing/readOn'
import { groupDisplayName } from './groupRows'
import { useGroupList } from './useGroupList'
import { useGroupMembers } from './useGroupMembers'

enableAutoUnmount(afterEach)

const { contacts } = serviceApi
const failure = new ServiceError({ code: 500, message: '服务繁忙' })
let world: ReturnType<typeof createTestCache>
beforeEach(() => {
  setActivePinia(createPinia())
  world = createTestCache()
})

it('calls a group without a name by its first other members', () => {
  const members = (...ids: string[]) => JSON.stringify(ids.map(id => ({ id, name: `N${id}` })))
  expect(groupDisplayName({ name: '周会', members: members('2') }, '1')).toBe('周会')
  expect(groupDisplayName({ name: '', members: members('1', '2', '3') }, '1')).toBe('N2,N3')
  expect(groupDisplayName({ name: '', members: members(...'23456789') }, '1')).toBe('N2,N3,N4,N5,N6')
  expect(groupDisplayName({ name: '', members: null }, '1')).toBe('')
})

it('lists the groups of the company to the end, and asks again for a page that failed', async () => {
  const all = Array.from({ length: 100 }, (_, index) => ({
    imGroupId: `g${index}`,
    groupName: `G${index}`,
    memberNum: 3,
  }))
  const getList = vi
    .spyOn(contacts, 'getList')
    .mockImplementation(async ({ pageNum }) => (pageNum === 1 ? all : []))
  const { rows, pages } = inComponent(() => useGroupList('team'))
  await readOn(pages!, 0)
  expect(rows.value).toHaveLength(100)
  getList.mockResolvedValueOnce(failure)
  await readOn(pages!)
  pages!.retry()
  await readOn(pages!)
  expect(getList.mock.calls.map(([{ pageNum }]) => pageNum)).toEqual([1, 2, 2])
})

it("shows the roles in a company's group, whoever the pages bring", async () => {
  const staff = (memberId: number, status: number) => ({ memberId, status, userName: `N${memberId}` })
  const first = [staff(1, 2), staff(2, 3), ...Array.from({ length: 28 }, (_, index) => staff(index + 10, 1))]
  vi.spyOn(contacts, 'getStaffList').mockImplementation(async ({ pageNum }) =>
    pageNum === 1 ? first : [staff(37, 1), staff(99, 1)],
  )
  const { admins, members, more } = inComponent(() => useGroupMembers('team', 'group_1_5'))
  await flushPromises()
  expect(admins.value.map(({ id, role }) => id + role)).toEqual(['1owner', '2admin'])
  expect([members.value.length, more?.hasMore.value]).toEqual([28, true])
  more?.loadMore()
  await flushPromises()
  expect([members.value.length, more?.hasMore.value]).toEqual([29, false])
})

it('says that members could not be loaded, and shows them once they have come', async () => {
  let tries = 0
  const members = ['owner', 'admin', 'member', 'none'].map((affiliation, index) => ({
    id: String(index + 2),
    affiliation,
    roster: { id: String(index + 2), name: affiliation, isDigitalStaff: index },
  }))
  vi.spyOn(world.cache.getGroupManager(), 'getGroupMembers').mockImplementation(async ({ success, error }) =>
    tries++ ? success?.({ array: members } as never) : error?.(),
  )
  const page = inComponent(() => useGroupMembers('group', 'cooperation~1~5'))
  await flushPromises()
  expect([page.hasFailed.value, page.isLoading.value]).toEqual([true, false])
  page.load()
  await flushPromises()
  expect([page.hasFailed.value, page.admins.value.map(({ role, agent }) => [role, agent])]).toEqual([
    false,
    [
      ['owner', false],
      ['admin', true],
    ],
  ])
  expect(page.members.value.map(({ name }) => name)).toEqual(['member'])
})
