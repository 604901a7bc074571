/*
 * Drives one mounted chat pane with made-up panels through header requests and bus events, and
 * reads back the paragraphs they render. The tests share the pane, the chat ref and the loader;
 * between them just the openings are cleared. Their order therefore matters: the first counts
 * loads from zero and leaves the chat a group chat, which the third sets back.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { KeepAlive, defineComponent, h, ref } from 'vue'
import { afterEach, expect, it, vi } from 'vitest'
import { $eventbus } from '#common/eventbus'
import { pageActions } from '#common/pageActions'
import { openBesideChat } from '#web/shared/openBesideChat'
import ChatPanels from './ChatPanels.vue'
import { type PanelChat, panel } from './panel'
import { usePanels } from './usePanels'

/**
 * Stands for the panels' modules. The number after the text lives in the instance and rises with
 * each wheel event, so a 0 where a 1 was tells a new instance from one that got other properties.
 * `__esModule` makes Vue take `default` as the component.
 */
const load = vi.fn(async () => ({
  __esModule: true,
  default: defineComponent({
    props: { text: String },
    emits: ['close'],
    setup: (props, { emit }) => {
      const shown = ref(0)
      return () =>
        h('p', { onClick: () => emit('close'), onWheel: () => shown.value++ }, `${props.text} ${shown.value}`)
    },
  }),
}))

/**
 * Each row tries out other options. They share one loader, but `panel` wraps it in an async
 * component per row, so it runs once for each panel that is asked for.
 */
const rows = [
  panel('showSettings', { load, concerns: ({ type }) => type === 'chat', props: ({ id }) => ({ text: id }) }),
  panel('openGroupAnnouncement', { load, staysOpen: wasOpen => !wasOpen, props: () => ({ text: '公告' }) }),
  panel('showAtReplyRecord', { load, usage: 'receipts', props: (_chat, id) => ({ text: id }) }),
  panel('showChatRecord', { load, makesRoomFor: ['showSettings'], props: () => ({ text: '搜索' }) }),
  panel('openRightWebview', { load, beginsAnew: true, props: (_chat, { url }) => ({ text: url }) }),
  panel('openLightApp', { load, outlivesChat: true, props: (_chat, { id }) => ({ text: id }) }),
]

let panels: ReturnType<typeof usePanels>
const chat = ref<PanelChat>({ id: '1002', type: 'chat', canSendMsg: true })
const ChatPane = defineComponent({
  setup() {
    // Handed out of setup so that the tests can make requests as the header's buttons do.
    panels = usePanels(() => chat.value, rows)
    return () => h(ChatPanels, { chat: chat.value, panels })
  },
})
/**
 * False takes the pane off the page but keeps its instance alive, which the last test needs.
 */
const isOnShow = ref(true)
const pane = mount(
  { render: () => h(KeepAlive, () => isOnShow.value && h(ChatPane)) },
  { global: { stubs: { TransitionGroup: false } } },
)
afterEach(() => panels.openings.clear())

async function shown() {
  // A panel's component comes through a promise, so nothing can be read before that has settled.
  await flushPromises()
  return pane.findAll('p').map(found => found.text())
}

it('opens what events and buttons ask for, loaded when it is first asked for', async () => {
  const reportUbaAnalys = vi.fn()
  vi.stubGlobal('korvane', { uba: { reportUbaAnalys } })
  expect(load).not.toHaveBeenCalled()
  panels.request('showSettings')
  $eventbus.$emit('showAtReplyRecord', 'm1')
  // One report for two requests: the settings' row has no `usage`.
  expect(reportUbaAnalys.mock.calls).toEqual([[{ dtxt: 'receipts' }]])
  vi.unstubAllGlobals()
  expect(await shown()).toEqual(['1002 0', 'm1 0'])
  expect(load).toHaveBeenCalledTimes(2)

  // The click makes the first panel emit `close`; the other one stays.
  await pane.findAll('p')[0]!.trigger('click')
  expect(await shown()).toEqual(['m1 0'])
  // `concerns` now turns the settings down, so the request changes nothing.
  chat.value = { ...chat.value, type: 'groupchat' }
  panels.request('showSettings')
  expect(await shown()).toEqual(['m1 0'])
})

it('takes a second request as the panel wants it', async () => {
  const web = (url: string) => $eventbus.$emit('openRightWebview', { url })
  $eventbus.$emit('showAtReplyRecord', 'm1')
  web('a')
  $eventbus.$emit('openGroupAnnouncement')
  await shown()
  // Brings each counter to 1, to be compared after the second requests.
  for (const found of pane.findAll('p')) await found.trigger('wheel')
  expect(await shown()).toEqual(['m1 1', 'a 1', '公告 1'])
  $eventbus.$emit('openGroupAnnouncement')
  $eventbus.$emit('showAtReplyRecord', 'm2')
  web('b')
  // The announcement was open and toggles shut, the receipts keep their instance and so the 1, and
  // the web page begins anew at 0.
  expect(await shown()).toEqual(['m2 1', 'b 0'])
})

it('shows the one that was asked for last, and marks its button alone', async () => {
  chat.value = { id: '1002', type: 'chat', canSendMsg: true }
  const seen = async () => {
    await flushPromises()
    const marked = (['showSettings', 'showChatRecord'] as const).filter(panels.isOnTop)
    return [pane.findAll('.panel:not(.covered)').map(found => found.text()), marked]
  }
  const settings = [['1002 0'], ['showSettings']]
  panels.request('showSettings')
  panels.request('showChatRecord')
  expect(await seen()).toEqual([['搜索 0'], ['showChatRecord']])
  panels.request('showSettings')
  expect(await seen()).toEqual(settings)
  // The request for the settings closed the record, whose row makes room for it; the settings had
  // been open beneath.
  expect(await shown()).toHaveLength(1)

  $eventbus.$emit('openGroupAnnouncement')
  $eventbus.$emit('showAtReplyRecord', 'm1')
  expect(await seen()).toEqual([['m1 0'], []])
  // it is not on show, and so does not close
  $eventbus.$emit('openGroupAnnouncement')
  // Had the covered announcement counted as open, `staysOpen` would have closed it here.
  expect(await seen()).toEqual([['公告 0'], []])
  panels.request('showSettings')
  expect(await seen()).toEqual(settings)
})

it('closes with Escape, unless something is being written in it', async () => {
  $eventbus.$emit('showAtReplyRecord', 'm1')
  await shown()
  const field = document.createElement('input')
  // The field must hold text to count as being written in; Escape from it then leaves the panel
  // open.
  field.value = '回'
  pane.get('p').element.append(field)
  const escape = () => new KeyboardEvent('keydown', { key: 'Escape', bubbles: true })
  field.dispatchEvent(escape())
  expect(await shown()).toHaveLength(1)
  pane.get('p').element.dispatchEvent(escape())
  expect(await shown()).toEqual([])
})

it('closes with its chat what belongs to it', async () => {
  $eventbus.$emit('openLightApp', { id: 'app' })
  $eventbus.$emit('showAtReplyRecord', 'm1')
  // Of the two open panels just the light app's row has `outlivesChat`.
  panels.leaveChat()
  expect(await shown()).toEqual(['app 0'])
})

it('hears of pages for a chat that is on show, and leaves the others to the browser', async () => {
  const openLink = vi.fn()
  // Takes the place of the browser, so that a page no panel takes can be seen arriving.
  pageActions.openLink.ownedBy(async () => openLink)
  await openBesideChat({ url: 'a' })
  expect(await shown()).toEqual(['a 0'])
  panels.openings.clear()
  isOnShow.value = false
  // The pane has to be deactivated before the next page is asked for.
  await flushPromises()
  await openBesideChat({ url: 'b' })
  expect(openLink).toHaveBeenCalledWith(expect.objectContaining({ url: 'b' }))
  isOnShow.value = true
  // Back on show, the pane has not caught up on page b.
  expect(await shown()).toEqual([])
})
