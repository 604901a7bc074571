import { enableAutoUnmount, flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { ServiceError, serviceApi } from '#http'
import { createTestCache } from '#im/cache/testing/testCache'
import { useUserStore } from '#web/base'
import { connectStore } from '#web/base/store/connectStore'
import { organisationRoute } from '../organisation/organisationRoute'
import { contactsPlace, leavePlace, takePlace } from '../place'
import FsNav from './FsNav.vue'

enableAutoUnmount(afterEach)
afterEach(() => void vi.useRealTimers())

const { contacts, pile } = serviceApi
const spaces = [1, 2, 3].map(qzId => ({ qzId, ytenantId: `t${qzId}`, name: `S${qzId}` }))
const departments = [
  { deptId: 8, name: '增长组', isMain: 0 },
  { deptId: 7, name: '研发部', isMain: 1 },
]
const failure = new ServiceError({ code: 500, message: '' })

beforeEach(() => {
  setActivePinia(createPinia())
  connectStore()
  createTestCache()
  useUserStore().update_userinfo({
    userInfo: { member_id: '1001', qz_id: '1', tenant_id: 't1', qz_name: '星河' },
  })
  vi.spyOn(pile, 'getMyInfo').mockResolvedValue({ outUserFlag: false, outerUserFlag: false })
  vi.spyOn(contacts, 'getConfig').mockResolvedValue(spaces)
  vi.spyOn(contacts, 'getIsOutManager').mockResolvedValue({ isManager: '1' })
  vi.spyOn(contacts, 'getMyDept').mockResolvedValue({ content: departments })
})

async function show() {
  const routes = [{ path: '/:any(.*)', component: FsNav }]
  const router = createRouter({ history: createMemoryHistory(), routes })
  await router.push('/main/contacts/daily')
  const column = mount(FsNav, { global: { plugins: [router] } })
  await flushPromises()
  const texts = (selector: string) => column.findAll(selector).map(row => row.text().replace(/\s+/g, ' '))
  return {
    router,
    rows: () => texts('.row').join(' | '),
    marked: () => texts('.row[aria-current]').join(' | '),
    async click(text: string) {
      await column
        .findAll('.row')
        .find(row => row.text().includes(text))!
        .trigger('click')
      await flushPromises()
    },
  }
}

it('offers the company and everybody around it, and leads into departments', async () => {
  const { rows, marked, click, router } = await show()
  expect(rows()).toBe(
    '星河 | 研发部主职部门 | 增长组兼职部门 | 外部联系人 | 我的其他企业 (2) | 最近聊天 | 特别关注 | 内部群 | 项目群 | 我的好友 | 新的好友 | 协作群',
  )
  expect(marked()).toBe('星河 | 最近聊天')
  await click('增长组')
  expect(router.currentRoute.value).toMatchObject({
    path: '/main/contacts/org/1',
    query: { qzId: '1', tenantId: 't1', qzName: '星河', deptId: '8' },
  })
  await click('协作群')
  expect([marked(), router.currentRoute.value.query]).toEqual(['增长组兼职部门 | 协作群', {}])
  await click('外部联系人')
  expect(marked()).toBe('外部联系人')
  const other = { qzId: '5', tenantId: 't5', qzName: '蓝海', from: 'otherTenant' } as const
  await router.replace(organisationRoute(other))
  expect(marked()).toBe('我的其他企业 (2)')
})

it('shows an outside member no more than is his, and what is known when requests fail', async () => {
  vi.spyOn(pile, 'getMyInfo').mockResolvedValue({ outUserFlag: 1, outerUserFlag: 1 })
  vi.spyOn(contacts, 'getConfig').mockResolvedValue(spaces.slice(0, 1))
  expect((await show()).rows()).toBe('企业联系人 | 最近聊天 | 特别关注 | 我的好友 | 新的好友 | 协作群')

  for (const name of ['getConfig', 'getMyDept', 'getIsOutManager'] as const) {
    vi.spyOn(contacts, name).mockResolvedValue(failure)
  }
  vi.spyOn(pile, 'getMyInfo').mockResolvedValue(failure)
  expect((await show()).rows()).toContain('企业联系人')
  useUserStore().update_userinfo({ userInfo: { member_id: '1002', tenant_id: 't1', qz_name: '星河' } })
  expect((await show()).rows()).toBe(
    '星河 | 最近聊天 | 特别关注 | 内部群 | 项目群 | 我的好友 | 新的好友 | 协作群',
  )
})

it('draws all its rows at once, so that none moves away from the pointer, but does not wait for long', async () => {
  vi.useFakeTimers()
  for (const [index, isAnswered] of [true, false].entries()) {
    let answer = () => {}
    vi.spyOn(contacts, 'getMyDept').mockReturnValue(
      new Promise(done => (answer = () => done({ content: [] }))),
    )
    useUserStore().update_userinfo({ userInfo: { member_id: `${index}`, tenant_id: 't1' } })
    const { rows } = await show()
    expect(rows()).toBe('')
    if (isAnswered) answer()
    else vi.advanceTimersByTime(1000)
    await flushPromises()
    expect(rows()).toContain('最近聊天')
  }
})

it('leads back to the same place after a conversation, and only there', () => {
  const at = (path: string, query = {}) => ({ path, query }) as Parameters<typeof leavePlace>[0]
  const friends = at('/main/contacts/friend')
  leavePlace(friends, at('/main/library'), 300)
  expect(contactsPlace().path).toBe('/main/contacts/daily')
  leavePlace(friends, at('/main/im/2/chat/0'), 300)
  expect([contactsPlace().path, takePlace('/main/contacts/friend')?.top]).toEqual([friends.path, 300])
  expect(contactsPlace().path).toBe('/main/contacts/daily')
  leavePlace(friends, at('/main/im/2/chat/0'), 300)
  useUserStore().update_userinfo({ userInfo: { member_id: '1002', tenant_id: 't1' } })
  expect(contactsPlace().path).toBe('/main/contacts/daily')
})
