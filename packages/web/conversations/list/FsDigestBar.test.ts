/*
 * Mounts the conversation list behind a real router and checks its order, scrolling, keys, folds
 * and notices. Changes come in through the caches of a test world, through bus events and through
 * the address, and the results are read from the rows, the address and a record of scroll targets.
 * Time stands still until a test moves it, so delays can be checked to the millisecond. The world,
 * the list and the scroll record are made or emptied again before each test.
 */
import { enableAutoUnmount, flushPromises, mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { computed, ref } from 'vue'
import { useRoute } from 'vue-router'
import { $eventbus } from '#common/eventbus'
import { layers, useOverlay } from '#web/base'
import { groupAssistantId, subscriptionsId } from '#web/shared/shownName'
import FsDigestBar from './FsDigestBar.vue'
import { createTestList } from './testing/createTestList'

enableAutoUnmount(afterEach)

const removeRecentDigest = vi.fn()
/**
 * Both are shared by the helpers below, which read them when they are called. A test may therefore
 * put in a new world and mount the list again.
 */
let world: Awaited<ReturnType<typeof createTestList>>
let list: ReturnType<typeof open>
const scrolled: number[] = []

/** The list with the conversation that the address names. */
const Page = {
  components: { FsDigestBar },
  setup: () => ({ current: computed(() => useRoute().params.id) }),
  template: '<FsDigestBar :current="current" />',
}
const open = () => mount({ template: '<RouterView />' }, { global: { plugins: [world.router] } })

beforeEach(async () => {
  // Only the timer functions are faked. Date and promises stay real, so flushPromises keeps
  // working.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'] })
  scrolled.length = 0
  // Records the row that a scroll aims at instead of its offset: 132 becomes 2, the third row. It
  // also moves the box and fires the scroll event, so the list sees its own scrolling as it would
  // see the user's.
  vi.spyOn(Element.prototype, 'scrollTo').mockImplementation(function (this: Element, options: unknown) {
    const { top } = options as { top: number }
    scrolled.push(top / 66)
    this.scrollTop = top
    this.dispatchEvent(new Event('scroll'))
  })
  world = await createTestList(Page, { chat: { removeRecentDigest } })
  // newest first: 1005, 1004, 1003, 1002
  for (const n of [2, 3, 4, 5]) world.update(`100${n}`, { message: world.message(`100${n}`, n) })
  list = open()
  await settle()
})
afterEach(() => vi.useRealTimers())

/**
 * Both the faked timers and the clock of the test world have to move, as delays may hang on
 * either. The flush at the end lets the resulting updates be drawn.
 */
async function settle(time = 0) {
  await vi.advanceTimersByTimeAsync(time)
  world.clock.advance(time)
  await flushPromises()
}

const rows = (box = '.lists > .list') =>
  list.findAll(`${box} .KW_IM-digest-item`).map(row => row.attributes('data-id'))
/**
 * Sets an absolute position, whatever the name says, and stands for the user's own scrolling: it
 * bypasses the mocked scrollTo, so nothing is recorded.
 */
async function scrollBy(top: number) {
  const box = list.get('.lists > .list')
  box.element.scrollTop = top
  await box.trigger('scroll')
}
/**
 * The event goes over the bus and is never dispatched on an element, so it has no target by itself
 * and gets one by definition. The address after the key is returned.
 */
const key = async (keyCode: number, target: Element = document.body) => {
  const event = new KeyboardEvent('keydown', { keyCode, bubbles: true } as KeyboardEventInit)
  Object.defineProperty(event, 'target', { value: target })
  $eventbus.$emit('onkeydown', event)
  await settle()
  return world.address()
}

it('follows the cache, and brings a changed row to its top when asked to', async () => {
  world.update('1002', { message: world.message('1002', 9) })
  await settle(20)
  expect(rows()).toEqual(['1002', '1005', '1004', '1003'])

  $eventbus.$emit('updateDigestList', { id: '1004', type: 'chat', stick: true, delay: 0 })
  // Even with a delay of 0 the list waits 100 milliseconds: nothing has happened at 99, and one
  // more brings 1004 to the top, the third row.
  await settle(99)
  expect(scrolled).toEqual([])
  await settle(1)
  expect(scrolled).toEqual([2])
  // None of these moves the list: not stick being false, not an event marked as cache, and not the
  // row that is first already.
  for (const change of [{ stick: false }, { stick: true, cache: true }]) {
    $eventbus.$emit('updateDigestList', { id: '1003', type: 'chat', ...change })
  }
  $eventbus.$emit('updateDigestList', { id: '1002', type: 'chat', stick: true })
  await settle(200)
  expect(scrolled).toEqual([2])

  // one that has just been made and opened shows in the first place, too
  await scrollBy(100)
  await world.router.replace('/main/im/new/chat/0')
  $eventbus.$emit('updateDigestList', { id: 'new', type: 'chat', stick: true })
  // The two waits add up to the 100 milliseconds after which the list scrolls.
  await settle(20)
  await settle(80)
  expect([rows()[0], scrolled]).toEqual(['new', [2, 0]])
})

/**
 * Returns the shared record itself and not a copy, so a result has to be compared before the next
 * call empties it.
 */
const scrollsFor = async (id: string, unlessShown = false) => {
  scrolled.length = 0
  $eventbus.$emit('updateDigestList', { id, type: 'chat', stick: true, unlessShown })
  await settle(100)
  return scrolled
}

it('stays as it is when the open row can be seen', async () => {
  await world.router.replace('/main/im/1004/chat/0')
  expect(await scrollsFor('1004')).toEqual([])
  // The open row is the second one and begins at 66, so at 70 its upper edge is cut off and the
  // list has to scroll.
  await scrollBy(70)
  expect(await scrollsFor('1004')).toEqual([1])
})

it('goes along with the open conversation to its new place after an own message, unless the user has scrolled', async () => {
  // Forty newer conversations push the four from the setup down to the rows 40 to 43, with 1002 as
  // the last.
  for (let n = 10; n < 50; n++) world.update(`10${n}`, { message: world.message(`10${n}`, n) })
  await settle(20)
  let newest = 100
  const write = async (id: string) => {
    // The last argument makes the message the user's own, and the growing number puts its
    // conversation first.
    world.update(id, { message: world.message(id, ++newest, {}, '1001') })
    await settle(20)
    return scrollsFor(id, true)
  }
  // found by the search, far down
  await world.router.replace('/main/im/1002/chat/0')
  expect(await scrollsFor('1002')).toEqual([43])
  // sent on to another one
  expect(await write('1003')).toEqual([])
  expect(await write('1002')).toEqual([0])
  await world.router.replace('/main/im/1004/chat/0')
  // 1002 and 1003 have moved to the top, so 1004 went down from row 41 to 43.
  expect(await scrollsFor('1004')).toEqual([43])
  // The user's own scrolling ends the following: the next message moves 1004 to the first row, and
  // the list stays where it is.
  await scrollBy(1000)
  expect(await write('1004')).toEqual([])
})

it('goes through the list by arrow keys, but not for somebody who writes', async () => {
  // With no conversation open, an arrow key opens none.
  expect(await key(40)).toBe('0/0/0')
  await world.router.replace('/main/im/1005/chat/0')
  // The list is a ring. Up from the first of four rows gives (0 - 1 + 4) % 4 = 3, which is 1002,
  // and down from there leads back to 1005.
  expect(await key(38)).toBe('1002/chat/0')
  expect(await key(40)).toBe('1005/chat/0')
  await settle(10)
  // Two quick steps end in a single scroll, to the row reached last.
  expect(scrolled).toEqual([0])
  expect(await key(40)).toBe('1004/chat/0')
  const page = document.createElement('div')
  // Four targets: a field, an editable text elsewhere, an empty composer and one with text. Only
  // the empty composer lets the arrow through to the list.
  page.innerHTML = `<input><p contenteditable="true"></p>
    <div id="KW_IM_Message"><p contenteditable="true"><br></p><p contenteditable="true">写</p></div>`
  const [field, other, empty, filled] = page.querySelectorAll('input, p')
  for (const element of [field!, other!, filled!]) expect(await key(40, element)).toBe('1004/chat/0')
  expect(await key(40, empty!)).toBe('1003/chat/0')

  const dialog = mount({
    setup() {
      // An overlay on the dialog layer keeps the arrows from the list until it is unmounted.
      useOverlay({ layer: layers.dialog, box: ref(null), escape() {} })
      return () => ''
    },
  })
  expect(await key(40)).toBe('1003/chat/0')
  dialog.unmount()
  expect(await key(40)).toBe('1002/chat/0')
})

it('opens a row with Enter, which must not go on into the composer', async () => {
  // It must be cancelable, or preventDefault would have no effect and defaultPrevented would stay
  // false.
  const enter = new KeyboardEvent('keydown', { key: 'Enter', cancelable: true })
  list.get('[data-id="1005"]').element.dispatchEvent(enter)
  await settle()
  expect([world.address(), enter.defaultPrevented]).toEqual(['1005/chat/0', true])
})

it('jumps from one unread conversation to the next, to muted ones only without others', async () => {
  const jump = async () => {
    $eventbus.$emit('digestScroll')
    await settle(100)
    // Hands out the recorded rows and empties the record, so each jump is judged alone.
    return scrolled.splice(0)
  }
  world.cache.getRosterManager().updateCache({ id: '1004', mute: true })
  // The topmost row, 1005, is still unread here, and the list does not have to move for it.
  expect(await jump()).toEqual([])
  // the first row is read, and the next one comes all the same
  world.update('1005', { readedVersion: 5 })
  // Row 1 is muted and skipped, so the jumps go to 1003, to 1002 and round again to 1003.
  expect([await jump(), await jump(), await jump()]).toEqual([[2], [3], [2]])
  for (const id of ['1002', '1003']) world.update(id, { readedVersion: 9 })
  // Only the muted 1004 is unread now, so each jump leads to it.
  expect([await jump(), await jump()]).toEqual([[1], [1]])
})

it('opens a fold over the list, stays in it, and steps over it outside', async () => {
  const { cache, update, message } = world
  for (const id of ['g1', 'g2']) {
    cache.getGroupManager().updateCache({ id, name: id, strong: true, loadedInfo: true })
    cache.getProfileManager().setGroupAssistantCache({ id, type: 'groupchat', isGroupAssistant: true })
    update(id, { message: message(id, id === 'g1' ? 4 : 3) })
  }
  cache.getPubAccountManager().updateCache({ id: 'news', group: '订阅号' })
  // The time lies between those of 1004 and 1003, and the fold with the subscription takes that
  // place in the list.
  update('news', { type: 'pubaccount', dateline: 3500 })
  await settle(200)
  expect(rows()).toEqual(['1005', '1004', groupAssistantId, subscriptionsId, '1003', '1002'])
  const tabStops = () =>
    list.findAll('.list:not([inert]) [tabindex="0"]').map(row => row.attributes('data-id'))
  // Of the conversations only the first can be reached by Tab, while each fold is a stop of its
  // own.
  expect(tabStops()).toEqual(['1005', groupAssistantId, subscriptionsId])
  await world.router.replace('/main/im/1004/chat/0')
  // Both folds lie between 1004 and 1003, and the key steps over them.
  expect(await key(40)).toBe('1003/chat/0')

  await list.get(`[data-id="${groupAssistantId}"]`).trigger('click')
  await settle()
  expect([rows('.fold'), list.get('.fold .hint').text(), world.address()]).toEqual([
    ['g1', 'g2'],
    '以下为移入群助手且不提醒的群消息',
    '0/0/0',
  ])
  // The list below is inert while the fold is open, so its rows are no stops any more.
  expect(tabStops()).toEqual(['g1'])
  await list.get('.fold [data-id="g2"]').trigger('click')
  await settle()
  // The fold is a ring of its own: down from g2, its last row, gives g1, and up leads back.
  expect([await key(40), await key(38)]).toEqual(['g1/groupchat/0', 'g2/groupchat/0'])
  await list.get('.fold .back').trigger('click')
  await settle()
  expect([list.find('.fold').exists(), world.address()]).toEqual([false, '0/0/0'])

  await list.get(`[data-id="${groupAssistantId}"]`).trigger('click')
  await world.router.replace('/main/im/1004/chat/0')
  await settle()
  expect([list.find('.fold').exists(), world.address()]).toEqual([false, '1004/chat/0'])

  await world.router.replace('/main/im/g1/groupchat/0')
  // Opened by its address, g1 is in no visible list, so the key has nowhere to go. Only the
  // request to bring it to the top opens its fold.
  expect(await key(40)).toBe('g1/groupchat/0')
  $eventbus.$emit('updateDigestList', { id: 'g1', type: 'groupchat', stick: true })
  await settle(100)
  expect(rows('.fold')).toEqual(['g1', 'g2'])
})

it('asks once for the kind of an open group of which the service alone knows it', async () => {
  const asked: string[] = []
  $eventbus.$on('getGroupInfoByImGroupId', ids => void asked.push(...ids))
  for (const [id, groupType] of Object.entries({ plain: undefined, project: 3 })) {
    world.cache.getGroupManager().updateCache({ id, name: id, strong: true, loadedInfo: true, groupType })
    world.update(id, { type: 'groupchat', dateline: 1 })
  }
  // 'project' has a groupType in the cache and needs no question. 'plain' has none, but the second
  // visit must not ask again.
  for (const id of ['plain', 'project', 'plain']) {
    await world.router.replace(`/main/im/${id}/groupchat/0`)
    await settle(20)
  }
  $eventbus.$off('getGroupInfoByImGroupId')
  expect(asked).toEqual(['plain'])
})

it('says that the connection is broken when that lasts, or comes again and again', async () => {
  const isShown = () => list.find('.break-line').exists()
  const toggle = async (isBroken: boolean, time = 0) => {
    $eventbus.$emit('toggleBreakLine', isBroken)
    await settle(time)
    return isShown()
  }
  // A break of 999 milliseconds is not shown, and its end cancels the notice that would have come
  // one later.
  expect([await toggle(true, 999), await toggle(false, 1000)]).toEqual([false, false])
  // Each break starts the wait anew, so only the third, which lasts the full 1000 milliseconds, is
  // shown.
  expect([await toggle(true), await toggle(true), await toggle(true, 1000)]).toEqual([false, false, true])
  expect([await toggle(false), await toggle(true)]).toEqual([false, false])
  // The break above was the first after the count was reset and these are the second and third.
  // The fourth in a row is shown at once.
  for (let turn = 0; turn < 2; turn++) expect(await toggle(true)).toBe(false)
  expect(await toggle(true)).toBe(true)
})

it('says that nobody has written only once the service has said so', async () => {
  // A new world without conversations replaces the one from the setup, and the list has to be
  // mounted again to use it.
  world = await createTestList(Page)
  list = open()
  await settle()
  expect(list.text()).not.toContain('暂无消息')
  world.cache.getDigestManager().setBehind(false)
  await settle(20)
  expect(list.text()).toContain('暂无消息')
})

it('says that there may be more than it shows, unless the connection itself is broken', async () => {
  const digests = world.cache.getDigestManager()
  const says = () => list.find('.behind').exists()
  digests.setBehind(true)
  await settle(20)
  expect(says()).toBe(true)
  $eventbus.$emit('toggleBreakLine', true)
  // The notice of a broken connection takes 1000 milliseconds to come, and only then does it
  // replace this one.
  await settle(1000)
  expect(says()).toBe(false)
  $eventbus.$emit('toggleBreakLine', false)
  digests.setBehind(false)
  await settle(20)
  expect(says()).toBe(false)
})

it('removes a conversation once the service has done so', async () => {
  await list.get('[data-id="1004"] .close').trigger('click')
  await settle(20)
  expect([rows(), world.address()]).toEqual([['1005', '1004', '1003', '1002'], '0/0/0'])
  // Plays the answer of the service. Until then the row has to stay, as the check above shows.
  removeRecentDigest.mock.lastCall![0].success(true)
  await settle(20)
  expect(rows()).toEqual(['1005', '1003', '1002'])
})
