/*
 * Checks the agents' list from its pure ordering helpers up to the mounted page, with the
 * service's calls replaced by mocks. Most tests go through open, which runs useAgentList inside an
 * effect scope and waits for the first load. The clock is fake, because a second load for the same
 * tenant within 1000 ms is turned away and failed loads are retried by timer; tests therefore move
 * the time on before they expect another request. Each test begins in the tenant 'home' with new
 * stores, a new cache and the same five agents.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { computed, effectScope, ref } from 'vue'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { $eventbus } from '#common/eventbus'
import { ServiceError, serviceApi } from '#http'
import { createTestCache } from '#im/cache/testing/testCache'
import { recordChanged, useUserStore } from '#web/base'
import { type Agent, byConversation, conversationOf, reorder } from './agents'
import AiAgent from './AiAgent.vue'
import { useAgentList } from './useAgentList'

const { pile } = serviceApi
/**
 * An agent as the service sends it: the id lacks the prefix ipa_, which agentOf puts on, and
 * isFirst is a number.
 */
const agent = (staffId: string, isFirst = 0) => ({
  staffId,
  digitalCode: `d${staffId}`,
  name: `Agent ${staffId}`,
  isFirst,
})
/**
 * The service's calls resolve with an error instead of rejecting, so the mocks return this as an
 * answer.
 */
const failure = new ServiceError({ code: 500, message: '' })
const enter = (tenant_id: string) => useUserStore().update_userinfo({ userInfo: { tenant_id } })
/**
 * Takes off the prefix, so that the lists on the screen can be written as short as those of the
 * service.
 */
const idsOf = (agents: readonly Agent[]) => agents.map(({ staffId }) => staffId.replace('ipa_', '')).join()

let world: ReturnType<typeof createTestCache>
let scope: ReturnType<typeof effectScope>
const keyword = ref('')
const report = vi.fn()
const getCommon = vi.spyOn(pile, 'getCommonDigital')

beforeEach(() => {
  vi.useFakeTimers()
  setActivePinia(createPinia())
  world = createTestCache()
  scope = effectScope()
  keyword.value = ''
  report.mockReset()
  // Agent 9 is fixed at the top and lands in shownFixed; 1 to 4 are the ordinary ones, which can
  // be sorted.
  getCommon
    .mockReset()
    .mockResolvedValue({ digitalList: [agent('9', 1), ...['1', '2', '3', '4'].map(id => agent(id))] })
  enter('home')
})
afterEach(() => {
  // Drops a load on its way and cancels a retry that is due, so that neither reaches the next
  // test.
  scope.stop()
  vi.useRealTimers()
})

async function open() {
  const list = scope.run(() =>
    useAgentList({ isCommon: true, keyword: () => keyword.value, isOnScreen: () => true, report }),
  )!
  await list.getAgentList()
  return list
}

it('moves those that were dragged among their own places', () => {
  const agents = ['a', 'b', 'c', 'd', 'e'].map(staffId => ({ staffId, digitalCode: '', isFirst: false }))
  // The unknown id is skipped, which leaves d and b for the places 1 and 3: d goes into the first
  // of them, b into the second, while a, c and e stay.
  expect(idsOf(reorder(agents, ['d', 'b', 'gone']))).toBe('a,d,c,b,e')
})

it('lists agents as conversations: pinned ones, the newest, then those nobody has talked to', () => {
  const digests = world.cache.getDigestManager()
  for (const [id, dateline] of Object.entries({ ipa_1: 1, ipa_2: 2, ipa_3: 3 })) {
    digests.updateCache({ id, type: 'pubaccount', dateline })
  }
  world.cache.getProfileManager().setStickCache({ id: 'ipa_1', type: 'pubaccount', isStick: true })
  const agents = ['5', '2', '4', '1', '3'].map(id => ({
    staffId: `ipa_${id}`,
    digitalCode: '',
    isFirst: false,
  }))
  // 1 is pinned and leads although its message is the oldest; 3 is newer than 2. 5 and 4 have no
  // conversation and rank alike, so the stable sort leaves them as they were given.
  expect(idsOf(byConversation(agents))).toBe('1,3,2,5,4')
})

it('shows what an agent says to somebody who has never talked to it', () => {
  const page = { changed: recordChanged, changedList: recordChanged }
  const { cache } = createTestCache({ surroundings: { page } })
  const conversation = computed(() => conversationOf({ staffId: 'ipa_5', digitalCode: '', isFirst: false }))
  // This first reading matters: it runs the computed while there is no entry, so it has to follow
  // the whole digest manager to learn of one that comes later.
  expect(conversation.value).toBeUndefined()
  cache.getDigestManager().updateCache({ id: 'ipa_5', type: 'pubaccount', dateline: 1 })
  cache.tellChanges()
  expect(conversation.value?.id).toBe('ipa_5')
})

it('sends the whole order when some are shown, nothing when it is the same, and takes a refused one back', async () => {
  const list = await open()
  const sort = vi.spyOn(pile, 'sortCommonDigital').mockResolvedValue({} as never)
  keyword.value = 'AGENT'
  expect([idsOf(list.shownFixed.value), idsOf(list.shown.value)]).toEqual(['9', '1,2,3,4'])
  // 2 already stands before 4, so reorder changes nothing and sort returns before it asks the
  // service.
  await list.sort(['ipa_2', 'ipa_4'])
  expect(sort).not.toHaveBeenCalled()
  await list.sort(['ipa_4', 'ipa_2'])
  // 2 and 4 change places among 1,2,3,4. The fixed agent goes in front, and the ids are sent
  // without their prefix.
  expect(sort.mock.calls[0]?.[0].digitalCodeList.map(({ staffId }) => staffId).join()).toBe('9,1,4,3,2')
  sort.mockResolvedValue(failure)
  await list.sort(['ipa_4', 'ipa_1'])
  // The refused order would have been 4,1,3,2. The list goes back to the one before it, which the
  // service had accepted.
  expect(idsOf(list.shown.value)).toBe('1,4,3,2')
})

it('loads once for several who ask, anew for another tenant, and wants no answer for the last one', async () => {
  const list = await open()
  await list.getAgentList()
  expect(getCommon).toHaveBeenCalledTimes(1)
  let answerHome = (_reply: object) => {}
  // The second load for 'home' stays open until answerHome is called, after the tenant has
  // changed.
  getCommon.mockReturnValueOnce(new Promise(done => (answerHome = done as never)))
  vi.advanceTimersByTime(1500)
  void list.getAgentList()
  enter('other')
  getCommon.mockResolvedValue({ digitalList: [agent('7')] })
  // No time has to pass here, since the pause holds only for the same tenant.
  $eventbus.$emit('onSpaceChanged')
  await flushPromises()
  answerHome({ digitalList: [agent('1')] })
  await flushPromises()
  // Three requests: the first, the one left open and the one for 'other'. The late answer with
  // agent 1 is dropped because a newer load has begun.
  expect([getCommon.mock.calls.length, idsOf(list.shown.value)]).toEqual([3, '7'])
})

it('says when the list could not be had, heals by itself, and keeps it when a later load fails', async () => {
  getCommon.mockResolvedValueOnce(failure)
  const list = await open()
  // the agent for which the page was opened stays
  expect([list.isFailed.value, report.mock.calls]).toEqual([true, []])
  // The first retry is due after 2000 ms, which is also past the pause of 1000 ms.
  await vi.advanceTimersByTimeAsync(2000)
  expect([list.isFailed.value, idsOf(list.shown.value)]).toEqual([false, '1,2,3,4'])

  getCommon.mockResolvedValue(failure)
  vi.advanceTimersByTime(1500)
  await list.getAgentList()
  // The failed load neither empties the list nor reports; the one report comes from the retry.
  expect([idsOf(list.shown.value), report.mock.calls.length]).toEqual(['1,2,3,4', 1])
  enter('other')
  await list.getAgentList()
  // Agents of 'home' must not stay under another tenant, so here even a failed load empties the
  // list and reports that.
  expect([idsOf(list.shown.value), report.mock.lastCall]).toEqual(['', [[], undefined]])
})

it('follows changes on other devices, and takes out what the user removes', async () => {
  const list = await open()
  const change = (tenantId: string, ids: string[]) => {
    // Puts the pause behind, so that only the comparison of the lists decides whether a load
    // follows.
    vi.advanceTimersByTime(1500)
    $eventbus.$emit('onCommandDigitalListChange', {
      tenantId,
      data: [agent('9', 1), ...ids.map(id => agent(id))],
    })
  }
  change('home', ['1', '2', '3', '4'])
  change('other', ['1'])
  expect(getCommon).toHaveBeenCalledTimes(1)
  // 1 and 2 have changed places, and a different order alone is enough to load again.
  change('home', ['2', '1', '3', '4'])
  await flushPromises()
  expect(getCommon).toHaveBeenCalledTimes(2)

  const remove = vi.spyOn(pile, 'deleteCommonDigital').mockResolvedValue(failure)
  await list.remove(list.shown.value[0]!)
  expect(idsOf(list.shown.value)).toBe('1,2,3,4')
  expect(document.body.textContent).toContain('操作失败，请稍后重试')
  remove.mockResolvedValue({} as never)
  await list.remove(list.shown.value[0]!)
  // The report names the removed agent by its prefixed id, while the cache below keeps the ids of
  // the service.
  expect([idsOf(list.shown.value), report.mock.lastCall?.[1]]).toEqual(['2,3,4', 'ipa_1'])
  expect(world.cache.getDigestManager().commonSecretaryList.map(({ staffId }) => staffId)).toEqual([
    '9',
    '2',
    '3',
    '4',
  ])
})

it('keeps the order and the removal that an answer on its way does not know of', async () => {
  const list = await open()
  const service = (...ids: string[]) => ({ digitalList: [agent('9', 1), ...ids.map(id => agent(id))] })
  /** The user does it while the list is on its way, which comes before the service has answered him. */
  const during = async (request: 'sortCommonDigital' | 'deleteCommonDigital', act: () => Promise<void>) => {
    vi.advanceTimersByTime(1500)
    const answers: ((reply: object) => void)[] = []
    // Both requests wait in the order in which they were made: answers[0] belongs to the load,
    // answers[1] to the user's change.
    const later = () => new Promise<never>(done => answers.push(done as never))
    getCommon.mockImplementationOnce(later)
    vi.spyOn(pile, request).mockImplementation(later)
    const loaded = list.getAgentList()
    const acted = act()
    answers[0]!(service('1', '2', '3', '4'))
    await loaded
    // The old answer has come by now but was dropped when the change began. A new order shows at
    // once, whereas a removed agent stays until the service has agreed.
    const meanwhile = idsOf(list.shown.value)
    answers[1]!({})
    await acted
    return [meanwhile, idsOf(list.shown.value), list.loading.value]
  }
  // What the service gives to the load that follows the change, made because the dropped one left
  // the list loading.
  getCommon.mockResolvedValue(service('4', '1', '2', '3'))
  const sorted = during('sortCommonDigital', () => list.sort(['ipa_4', 'ipa_1', 'ipa_2', 'ipa_3']))
  expect(await sorted).toEqual(['4,1,2,3', '4,1,2,3', false])
  getCommon.mockResolvedValue(service('1', '2', '3'))
  const removed = during('deleteCommonDigital', () => list.remove(list.shown.value[0]!))
  expect(await removed).toEqual(['4,1,2,3', '1,2,3', false])
  expect(world.cache.getDigestManager().commonSecretaryList).toHaveLength(4)
})

it('closes an agent that is no longer common, which is not chosen either when it is back', async () => {
  const routes = [{ path: '/main/aiAgent/:id?', name: 'AiAgent', component: AiAgent }]
  const router = createRouter({ history: createMemoryHistory(), routes })
  await router.push('/main/aiAgent')
  const stubs = { LightApp: { template: '<p class="app" />', methods: { reload() {} } } }
  const page = mount(AiAgent, { global: { plugins: [router], stubs } })
  const show = async (...ids: string[]) => {
    vi.advanceTimersByTime(1500)
    const digitalList = ids.map(id => agent(id))
    getCommon.mockResolvedValue({ digitalList })
    $eventbus.$emit('onCommandDigitalListChange', { tenantId: 'home', data: digitalList })
    await flushPromises()
    // Counts the rows, the chosen rows and the open apps.
    return ['.agent', '.agent.selected', '.app'].map(found => page.findAll(found).length)
  }
  await show('1', '2')
  await page.get('.agent').trigger('click')
  expect(await show('1', '2', '3')).toEqual([3, 1, 1])
  // Agent 1 was open and is missing now, so the page closes its app and clears the choice; that is
  // why its return below chooses nothing.
  expect(await show('2')).toEqual([1, 0, 0])
  expect(await show('1', '2')).toEqual([2, 0, 0])
  page.unmount()
})
