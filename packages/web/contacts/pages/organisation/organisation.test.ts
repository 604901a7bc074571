/*
 * Mounts the organisation page behind an in-memory router and checks what it shows against a small
 * service made of spies. `departments`, `people` and `flags` are that service's data: `beforeEach`
 * fills them anew, and a test may change them before or between visits, since the spies read them
 * at the time of a request. `show` pushes a route, mounts the page and returns helpers that click
 * buttons and read the sections as plain arrays. The last test needs no page and checks the layout
 * of the path with numbers alone.
 */
import { enableAutoUnmount, flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { RouterView, createMemoryHistory, createRouter } from 'vue-router'
import { ServiceError, serviceApi } from '#http'
import type { Colleague, Department } from '#http/contactRecords'
import { organisationRoute } from './organisationRoute'
import OrgTree from './OrgTree.vue'
import { fittingTail } from './pathLayout'

enableAutoUnmount(afterEach)
// Every element reports the same width, so that what the page measures does not depend on a real
// layout.
vi.spyOn(HTMLElement.prototype, 'clientWidth', 'get').mockReturnValue(900)

const department = (deptId: number, name = `部门${deptId}`): Department => ({ deptId, name })
const person = (vltUserId: string, isPrincipal = 0): Colleague => ({
  memberId: '',
  vltUserId,
  name: vltUserId,
  isPrincipal,
  isMainJob: 0,
})
const failure = new ServiceError({ code: 500, message: '服务繁忙' })

/** What the service knows, below each department. */
let departments: Record<string, Department[]>
let people: Record<string, Colleague[]>
let flags: object

const { contacts } = serviceApi
/**
 * One page of a list, counted from 1. Of 45 items in pages of 30, page 2 is `slice(30, 60)` and so
 * has 15. An id without an entry gives `undefined`, which the default turns into an empty page.
 */
const part = <Item>(all: Item[] = [], { pageNum, pageSize }: { pageNum: number; pageSize: number }) =>
  all.slice((pageNum - 1) * pageSize, pageNum * pageSize)
const getDeptList = vi.spyOn(contacts, 'getDeptList')
const getUserList = vi.spyOn(contacts, 'getUserList')
const getUnplaced = vi.spyOn(contacts, 'getunAllocationDept')
const countByDeptIds = vi.spyOn(contacts, 'countByDeptIds')

const peopleOf = (id: string, paging: { pageNum: number; pageSize: number }) => ({
  contactsUserInfoList: part(people[id], paging),
  total: people[id]?.length ?? 0,
})

beforeEach(() => {
  setActivePinia(createPinia())
  departments = { 666666: [department(1), department(2)], 1: [department(11)] }
  people = { 1: [person('head', 1), person('ann')], none: [] }
  flags = {}
  // Answers for any parent, the top being 666666 here as it is in the requests. The breadcrumbs
  // come only when the request asks for them, and they name the top 666666, too, which the page
  // has to match with its own 0.
  getDeptList.mockReset().mockImplementation(async query => ({
    content: part(departments[query.parentId], query),
    total: departments[query.parentId]?.length ?? 0,
    breadCrumbs: query.breadcrumbs
      ? [
          { deptId: 666666, deptName: '公司' },
          { deptId: 1, deptName: '部门1' },
          ...(String(query.parentId) === '11' ? [{ deptId: 11, deptName: '部门11' }] : []),
        ]
      : [],
  }))
  getUserList.mockReset().mockImplementation(async query => peopleOf(String(query.deptId), query))
  getUnplaced.mockReset().mockImplementation(async query => peopleOf('none', query))
  // Gives each department asked for 7 members: '1,2' becomes `{ 1: 7, 2: 7 }`.
  countByDeptIds
    .mockReset()
    .mockImplementation(async ({ deptIds }) => Object.fromEntries(deptIds.split(',').map(id => [id, 7])))
  vi.spyOn(contacts, 'getGlobalConfig').mockImplementation(async () => flags)
  vi.spyOn(contacts, 'getDeptAgent').mockResolvedValue({ dataList: [], total: 0 })
  vi.spyOn(contacts, 'getUnAllocationDeptAgent').mockResolvedValue({ dataList: [], total: 0 })
})

/**
 * Grows with every visit, over all the tests. The flags of a tenant are kept in a map that
 * outlives a test, so a tenant id used twice would bring back the flags of an earlier visit.
 */
let tenants = 0

async function show(query: { deptId?: number } = {}) {
  const path = '/main/contacts/org/:qzId'
  const router = createRouter({ history: createMemoryHistory(), routes: [{ path, component: OrgTree }] })
  // The first call runs before the page is mounted, which then begins from the current route.
  // Later calls change only the query of the same route, so the mounted page stays and hears of
  // them in `onBeforeRouteUpdate`. `changes` come last and win over `query`.
  const go = async (changes: object = {}) => {
    await router.push(
      organisationRoute({ qzId: 1, tenantId: `t${++tenants}`, qzName: '公司', ...query, ...changes }),
    )
    await flushPromises()
  }
  await go()
  const page = mount(RouterView, { global: { plugins: [router] }, attachTo: document.body })
  await flushPromises()
  // Matches the beginning only, since a button may show more than the name, such as a number of
  // members. The first match in the page counts: '部门1' would also find '部门11' if that stood
  // earlier.
  const button = (text: string) => page.findAll('button').find(found => found.text().startsWith(text))
  return {
    go,
    async click(text: string) {
      await button(text)!.trigger('click')
      await flushPromises()
    },
    has: (text: string) => Boolean(button(text)),
    path: () => page.findAll('.path button').map(entry => entry.text()),
    /** Section by section. */
    boxes: () =>
      page
        .findAll('.people-box')
        .map(box => [box.get('.title').text(), ...box.findAll('.name').map(name => name.text())]),
    text: () => page.text(),
  }
}

it('asks for the same page again after a failure, and ends with one that brings nothing new', async () => {
  departments[666666] = Array.from({ length: 45 }, (_, index) => department(index + 100))
  const page = await show()
  // The title counts as well: 30 departments of the first page make 31 entries, and all 45 make
  // 46.
  expect([page.boxes()[0]?.length, page.has('加载更多')]).toEqual([31, true])
  getDeptList.mockResolvedValueOnce(failure)
  await page.click('加载更多')
  await page.click('加载失败')
  // The failed page 2 must be asked for again. Going on with page 3 would leave out departments 31
  // to 45.
  expect(getDeptList.mock.calls.slice(-2).map(([{ pageNum }]) => pageNum)).toEqual([2, 2])
  expect([page.boxes()[0]?.length, page.has('加载更多')]).toEqual([46, false])

  await page.go()
  // The second page repeats the first one, while the total of 90 promises more. Without an end at
  // a page that brings nothing new, the button would stay for ever.
  getDeptList.mockResolvedValueOnce({ content: departments[666666].slice(0, 30), total: 90 })
  await page.click('加载更多')
  expect([page.boxes()[0]?.length, page.has('加载更多')]).toEqual([31, false])
})

it('leads down into departments and back, and repeats nothing that the path holds', async () => {
  departments[1] = [{ ...department(11), isMyDept: true }]
  const page = await show()
  await page.click('部门1')
  expect(page.boxes()).toEqual([
    ['组织', '部门11'],
    ['负责人', 'head'],
    ['成员', 'ann'],
  ])
  // The breadcrumbs for 11 are 666666, 1 and 11, of which the path holds the first two already.
  // Whichever way the path grows here, each level must stand in it once.
  await page.click('部门11')
  expect([page.path(), page.text()]).toEqual([
    ['公司', '部门1', '部门11'],
    expect.stringContaining('暂无组织架构'),
  ])
  await page.click('公司')
  expect([page.path(), page.boxes()]).toEqual([['公司'], [['组织', '部门1', '部门2']]])

  // Begins below the top, where the path is empty until the first answer: all three names come
  // from its breadcrumbs.
  const direct = await show({ deptId: 11 })
  expect(direct.path()).toEqual(['公司', '部门1', '部门11'])
})

it('gathers who has no department in a last one, which needs no request', async () => {
  people.none = Array.from({ length: 30 }, (_, index) => person(`p${index}`))
  const page = await show()
  expect(page.boxes()).toEqual([['组织', '部门1', '部门2', '未分配部门']])
  // The people without a department were loaded with the top level. Opening their department must
  // therefore raise neither this number nor the single request for departments.
  const asked = getUnplaced.mock.calls.length
  await page.click('未分配部门')
  // 28 people are a page, which makes 29 entries with the title; the next page brings the other
  // two.
  expect([page.path(), page.boxes()[0]?.length]).toEqual([['公司', '未分配部门'], 29])
  expect([getUnplaced.mock.calls.length, getDeptList.mock.calls.length]).toEqual([asked, 1])
  await page.click('加载更多')
  expect(page.boxes()[0]?.length).toBe(31)

  // where there is no department at all, they need none
  departments[666666] = []
  await page.go()
  expect(page.boxes()[0]?.[0]).toBe('成员')
})

it('shows departments as the tenant wants them', async () => {
  // A flag is on when `Number(value)` is 1, so `true` and 1 both count.
  flags = { showOrgNumber: true, showLongDept: 1, memberFirstInSelectMember: 1 }
  departments[666666] = [{ ...department(1, '产品研发部'), shortName: '研发' }]
  departments[1] = [department(11)]
  const page = await show()
  expect([page.boxes(), page.text()]).toEqual([[['组织架构', '产品研发部']], expect.stringContaining('(7)')])
  await page.click('产品研发部')
  expect(page.boxes().map(([title]) => title)).toEqual(['负责人', '成员', '组织架构'])

  // `go` brings a new tenant id, so the flags are asked for again, and missing ones are off.
  flags = {}
  await page.go()
  expect([page.boxes(), page.text()]).toEqual([[['组织', '研发']], expect.not.stringContaining('(7)')])
})

it('shows nothing of a space that the user has left', async () => {
  const page = await show()
  let answer = (_page: object) => {}
  // The executor runs at once, so `answer` can already settle the request before anyone has made
  // it. The next visit gets this open request, and the one after it is answered first.
  getDeptList.mockReturnValueOnce(new Promise(done => (answer = done)))
  await page.go()
  await page.go({ deptId: 1 })
  answer({ content: [department(99)], total: 1 })
  await flushPromises()
  expect(page.boxes()[0]).toEqual(['组织', '部门11'])
})

it('keeps the current level in a narrow path', () => {
  // Each width is cut to 150 and gets a gap of 20. Three times 50 takes 70 each: a room of 210
  // leaves 140 beside the first entry, enough for both others, while 209 leaves 139 and room for
  // one. In the third case 400 counts as 170, which no longer fits after the last two. The fourth
  // has no room left but keeps the current level, and the last has nothing beside its first entry.
  const cases: [widths: number[], room: number, shown: number][] = [
    [[50, 50, 50], 210, 2],
    [[50, 50, 50], 209, 1],
    [[50, 400, 50, 50], 250, 2],
    [[100, 90, 300], 100, 1],
    [[50], 10, 0],
  ]
  for (const [widths, room, shown] of cases) expect(fittingTail(widths, room)).toBe(shown)
})
