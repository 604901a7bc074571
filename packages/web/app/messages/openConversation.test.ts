/*
 * Drives the opening of conversations through a router, a test list and a page that is kept alive,
 * and checks the events it sends and the address it ends at. The page hands its place and its tab
 * to the tests through variables of the module. A test moves with go, which returns the events
 * heard since they were last taken, and can hold the pane back through paneLoaded. The last two
 * tests call secretaryParams and paneOf directly.
 */
import { enableAutoUnmount, flushPromises, mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { KeepAlive, type ShallowRef, defineComponent, h } from 'vue'
import { RouterView } from 'vue-router'
import { $eventbus } from '#common/eventbus'
import type { PageEvents } from '#common/pageEvents'
import type { IMDigest } from '#im/cache/digests/digest'
import { useCategoryTab } from '#web/conversations/list/categoryTab'
import { isComposersTurn } from '#web/chat/composer/focusTurn'
import { createTestList } from '#web/conversations/list/testing/createTestList'
import { type ConversationPlace, placeOf } from '#web/shared/place'
import { useOpenConversation } from './openConversation'
import { paneOf, secretaryParams } from './paneOf'

enableAutoUnmount(afterEach)

let world: Awaited<ReturnType<typeof createTestList>>
let place: Readonly<ShallowRef<ConversationPlace>>
let tab: ReturnType<typeof useCategoryTab>
/**
 * Read through a function at the time of opening, so a test can put a promise of its own here.
 */
let paneLoaded: Promise<void>

/**
 * The name has to match the one that KeepAlive includes below, or the page would lose its state on
 * a visit elsewhere.
 */
const Page = defineComponent({
  name: 'IM',
  setup() {
    place = useOpenConversation(() => paneLoaded)
    tab = useCategoryTab(() => place.value.id)
    return () => 'conversations'
  },
})
const Main = () =>
  h(RouterView, null, {
    default: ({ Component }: { Component: unknown }) =>
      h(KeepAlive, { include: ['IM'] }, () => h(Component as never)),
  })

const heard: unknown[] = []
const events = [
  'switchMsgWin',
  'writeOn',
  'updateDigestList',
  'saveScrollPosition',
  'unreadListChange',
] as const
/**
 * An event without a value is noted as its bare name, one with a value as a pair.
 */
const listeners = events.map(
  name => [name, (value: unknown) => void heard.push(value ? [name, value] : name)] as const,
)
/**
 * Empties the array in place, as the listeners go on writing to the same one.
 */
const takeHeard = () => heard.splice(0)

beforeEach(async () => {
  paneLoaded = Promise.resolve()
  world = await createTestList(Page)
  for (const id of ['1002', '1003', 'g1']) world.update(id, { dateline: 1 })
  // Listening starts before the page is mounted, so that its first opening is heard too.
  for (const [name, listen] of listeners)
    $eventbus.$on(name, listen as (...values: PageEvents[typeof name]) => void)
  mount(Main, { global: { plugins: [world.router] } })
  await flushPromises()
})
afterEach(() => {
  for (const name of events) $eventbus.$off(name)
  heard.length = 0
})

async function go(path: string) {
  await world.router.replace(path)
  await flushPromises()
  return takeHeard()
}
const opened = (id: string, type: string, query = {}) => ['switchMsgWin', { id, type, status: '0', query }]

it('opens what the address names, and brings it back after a visit elsewhere', async () => {
  // The first address names no conversation, which is opened as '0'.
  expect(takeHeard()).toEqual([opened('0', '0')])
  const entry = world.update('1002', { urgentVersion: 7 })
  expect(await go('/main/im/1002/chat/0')).toEqual([opened('1002', 'chat')])
  // Opening makes the conversation the current one and sets its urgentVersion from 7 back to 0.
  expect([world.cache.getDigestManager().currentId, (entry as IMDigest).urgentVersion]).toEqual(['1002', 0])
  expect(await go('/main/im/g1/groupchat/0')).toEqual([opened('g1', 'groupchat')])
  expect(await go('/main/im/g1/groupchat/0')).toEqual(['writeOn'])
  // The same address again just sends 'writeOn', but one that names a message opens it again, also
  // the second time.
  const toMessage = () => go('/main/im/g1/groupchat/0?messageId=m')
  for (const _ of [1, 2]) expect(await toMessage()).toEqual([opened('g1', 'groupchat', { messageId: 'm' })])

  expect([await go('/main/contacts'), place.value.id]).toEqual([['saveScrollPosition'], 'g1'])
  const position = { id: 'g1', type: 'groupchat' }
  // The address names nothing, so the conversation from before the visit comes back: with its
  // position, with an entry in the list and with its own address.
  expect(await go('/main/im/0/0/0')).toEqual([
    opened('g1', 'groupchat', { position }),
    ['updateDigestList', { ...position, stick: true, cache: true }],
  ])
  expect(world.address()).toBe('g1/groupchat/0')

  await go('/main/contacts')
  expect([await go('/main/im/1003/chat/0'), await go('/main/contacts')]).toEqual([
    [opened('1003', 'chat')],
    ['saveScrollPosition'],
  ])
  // Removed while the user is elsewhere, so there is nothing to come back to and the empty place
  // is opened.
  world.cache.getDigestManager().removeCache('1003')
  expect([await go('/main/im/0/0/0'), world.address()]).toEqual([[opened('0', '0')], '0/0/0'])
  await go('/main/contacts')
  // The empty place was open before the visit, so coming back opens nothing.
  expect([await go('/main/im/0/0/0'), world.address()]).toEqual([[], '0/0/0'])
})

it('marks a conversation at once, and opens the last one chosen when the pane is there', async () => {
  takeHeard()
  const [search, other] = [0, 1].map(() => document.body.appendChild(document.createElement('input')))
  search!.focus()
  // Collects what resolves the two panes, so that the test decides when they arrive.
  const arrivals: (() => void)[] = []
  for (const id of ['1002', '1003']) {
    paneLoaded = new Promise(done => arrivals.push(done))
    // The place changes at once, while no opening is heard until the pane has arrived.
    expect([await go(`/main/im/${id}/chat/0`), place.value.id]).toEqual([[], id])
  }
  // The search field had the focus before the choice, which leaves the turn to the composer. A
  // field focused after it takes the turn away.
  expect(isComposersTurn()).toBe(true)
  other!.focus()
  expect(isComposersTurn()).toBe(false)
  // The pane of the second choice arrives first. The late one of '1002' must not open anything
  // over it.
  for (const arrive of arrivals.toReversed()) {
    arrive()
    await flushPromises()
  }
  expect(takeHeard()).toEqual([opened('1003', 'chat')])
})

it('closes the conversation with another tab, and with a group that no longer holds it', async () => {
  // Starts from the open conversation '1002', so the returned address tells whether the choice has
  // closed it.
  const choose = async (...choice: Parameters<typeof tab.onSwitchDigest>) => {
    await go('/main/im/1002/chat/0')
    tab.onSwitchDigest(...choice)
    await flushPromises()
    return [tab.conditions.value, world.address()]
  }
  Object.assign(world.cache.getDigestManager(), { groupLabels: { work: { id: 'l1', categoryCode: 'work' } } })
  // The tab '0' sets no conditions and leaves the conversation open; '2' narrows the list and
  // closes it.
  expect(await choose('0')).toEqual([undefined, '1002/chat/0'])
  expect(await choose('2')).toEqual([{ type: 'chat' }, '0/0/0'])
  expect(await choose('l1', undefined, '工作', 'work')).toEqual([
    { type: 'filterGroups', id: 'l1', name: '工作', code: 'work' },
    '0/0/0',
  ])
  await go('/main/im/1002/chat/0')
  // The group comes without a list of chats, and that must not close the conversation.
  $eventbus.$emit('onSortResult', { outArr: [{ id: 'l1', name: '工作' }], force: true })
  await flushPromises()
  expect(world.address()).toBe('1002/chat/0')

  const custom = { type: 'custom', id: 'c', name: '我的', chatIdMap: { 1002: 'chat' } }
  // The choice of a tab closes the conversation even if the group holds it.
  expect(await choose('c', custom.chatIdMap, '我的')).toEqual([custom, '0/0/0'])

  await go('/main/im/1002/chat/0')
  // Sends new contents for the chosen group, behind another one that must be passed over, and
  // returns the ids that the tab then has.
  const change = async (...ids: string[]) => {
    const chatList = ids.map(businessId => ({ businessId, businessType: 'chat' }))
    const outArr = [
      { id: 'other', name: '', chatList: [] },
      { id: 'c', name: '我的', chatList },
    ]
    $eventbus.$emit('onSortResult', { outArr, force: true })
    await flushPromises()
    return [Object.keys(tab.conditions.value?.chatIdMap ?? {}), world.address()]
  }
  // As long as '1002' is among the chats it stays open; once it is missing, the address is
  // emptied.
  expect(await change('1002', '1003')).toEqual([['1002', '1003'], '1002/chat/0'])
  expect(await change('1003')).toEqual([['1003'], '0/0/0'])

  // another device may do so while the user is in another section
  const section = () => world.router.currentRoute.value.path
  await go('/main/contacts')
  await change('1002')
  expect(section()).toBe('/main/contacts')
  // Choosing the tab itself, unlike a change of its contents, does lead back to the list.
  $eventbus.$emit('switchBtmTab', 'c')
  await flushPromises()
  expect(section()).toBe('/main/im/0/0/0')

  // The tab '3' sends an event and sets no conditions.
  takeHeard()
  tab.onSwitchDigest('3')
  expect([takeHeard(), tab.conditions.value]).toEqual([['unreadListChange'], undefined])
})

it('starts an AI secretary at its first unread message, or where a link says', () => {
  // Read up to 37 of 40, so the start is at 37. The '25' of a link goes before that and becomes a
  // number. The staffId is the id without 'ipa_'.
  world.update('ipa_9', { type: 'pubaccount', sessionVersion: 40, readedVersion: 37 })
  const start = (query = {}) =>
    secretaryParams(placeOf({ params: { id: 'ipa_9', type: 'pubaccount' }, query }))
  const common = { scene: 'secretary', staffId: '9', sysid: 'ipa_9' }
  expect(start()).toEqual({ ...common, minUnreadSessionVersion: 37 })
  expect(start({ messageId: 'm', sessionVersion: '25', msg: '你好' })).toEqual({
    ...common,
    msg: '你好',
    messageId: 'm',
    minUnreadSessionVersion: 25,
  })
})

it('gives each assistant a page of its own', () => {
  // The type is the same for both, so the key has to depend on the id.
  const keyOf = (id: string) =>
    paneOf(placeOf({ params: { id, type: 'digitalAiAssistantDigest' }, query: {} })).key
  expect(keyOf('daily')).not.toBe(keyOf('travel'))
})
