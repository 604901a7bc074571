import { enableAutoUnmount, flushPromises, mount } from '@vue/test-utils'
import { type ComponentPublicInstance, defineComponent, h, shallowRef } from 'vue'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { pageActions } from '#common/pageActions'
import { KWIMCache } from '#im/cache'
import { confirm } from '#web/base'
import { messageStage } from '#web/message/testing/messageStage'
import CopilotPages from '../../assistant/CopilotPages.vue'
import AiDigest from './AiDigest.vue'
import RobotPanel from './RobotPanel.vue'
import { firstSummary, nothingUnread, unreadMessages } from './summaries'

enableAutoUnmount(afterEach)
let stage: ReturnType<typeof messageStage>
beforeEach(() => void (stage = messageStage()))

/** So many messages of others, and one of the user's own after them. */
function conversation(id: string, last: number) {
  KWIMCache.getDigestManager().updateCache({ id, type: 'groupchat', sessionVersion: last + 1 })
  stage.message('theirsInGroup', {}, { sessionVersion: last })
  stage.message('mineInGroup', {}, { sessionVersion: last + 1 })
}

it.each([
  ['many were unread', { befUnread: 12, befTagVers: 40 }, 52, [39, 52]],
  ['many have come since', { unReadNumBtm: 15 }, 100, [85, 100]],
  ['nothing was read before', { befUnread: 12, befTagVers: 0 }, 12, [0, 12]],
  ['few are unread', { befUnread: 3, befTagVers: 49 }, 52, undefined],
])('sums up at first what is unread, or else the day: %s', (_case, unread, last, versions) => {
  conversation('g1', last)
  const { msgType, session } = firstSummary('g1', { ...nothingUnread, ...unread })!
  expect(msgType).toBe(versions ? 'unread' : 'today')
  expect(versions && [session.startVersion, session.endVersion]).toEqual(versions)
})

it('takes the unread part of another conversation from that conversation', () => {
  conversation('g1', 52)
  KWIMCache.getDigestManager().getConversation('g1')!.readedVersion = 49
  expect(unreadMessages('g1')!.session).toMatchObject({ startVersion: 49, endVersion: 52 })
  expect(unreadMessages('nobody')).toBeUndefined()
})

const robot = { id: 'r1', name: '小星', aiRobotId: 'ai1' }
const posted: { type: string; data: object }[] = []
const focus = vi.fn()
const AssistantPage = defineComponent({
  name: 'AssistantPage',
  props: { record: { type: Function, required: true } },
  emits: ['message', 'started', 'failed'],
  setup(_props, { expose }) {
    expose({ post: (message: (typeof posted)[0]) => posted.push(message), focus })
    return () => h('i')
  },
})
const global = { stubs: { AssistantPage } }

beforeEach(() => {
  posted.length = 0
  focus.mockClear()
  const { korvane } = stage.shell
  vi.stubGlobal('korvane', { ...korvane, invoke: async () => '/data' })
  vi.stubGlobal('renderer', { ...stage.shell.renderer, cmdAsync: () => ({ result: '/data/vpa' }) })
})

const tell = async (page: { vm: ComponentPublicInstance }, type: string, data: object = {}) => {
  page.vm.$emit('message', { type, data })
  await flushPromises()
}

it('gives the assistant the texts of the conversation that it asks for', async () => {
  conversation('g1', 52)
  const rows = [{ id: 'm1', type: 'groupchat', contentType: 2, content: '开会', from: '1002' }]
  const answer = (({ success }: { success?: (found: object) => void }) => success?.({ g1: rows })) as never
  vi.spyOn(KWIMCache.getMessageManager(), 'getTodayByBatch').mockImplementation(answer)
  const props = { id: 'g1', sceneOfVpa: 'tolva_pc_digest_ai', unread: nothingUnread }
  const panel = mount(AiDigest, { props, global })
  const say = (type: string, data?: object) => tell(panel.getComponent(AssistantPage), type, data)
  await say('tolva_pc_digest_ai/loaded')
  await say('robot_ai/today')
  await say('tolva_pc_digest_ai/today', { id: 'nobody' })
  expect(posted).toMatchObject([{ type: 'tolva_pc_digest_ai/today', data: { messages: [{}] } }])
  expect(posted[0]!.data).not.toHaveProperty('groupMessages')
  await say('tolva_pc_digest_ai/close')
  expect(panel.emitted('close')).toHaveLength(1)
})

/** The chat's panel, and the pages beyond it. */
function groupWithRobots() {
  const panel = shallowRef<object>()
  const close = vi.fn(() => void (panel.value = undefined))
  const aiRobotList = [robot, { id: 'setting', name: '添加' }]
  const given = { id: 'g1', entity: stage.group, currentAiRbt: robot, aiRobotList, replyText: '' }
  const wrapper = mount(
    () => [
      h(CopilotPages),
      panel.value && h(RobotPanel, { ...given, ...panel.value, onClose: close } as never),
    ],
    { global, attachTo: document.body },
  )
  return {
    close,
    pages: () => wrapper.findAllComponents(AssistantPage),
    async open(more: object = {}) {
      panel.value = { ...more, key: performance.now() }
      await flushPromises()
      await vi.dynamicImportSettled()
      return wrapper.findAllComponents(AssistantPage).find(page => page.isVisible())!
    },
    async leave() {
      panel.value = undefined
      await flushPromises()
    },
    end: () => wrapper.unmount(),
  }
}
const isTold = () => document.body.textContent!.includes('可能已经执行')

it('speaks as the chosen robot, and leads to where the group’s robots are managed', async () => {
  const manage = vi.fn()
  pageActions.openGroupRobotManager.ownedBy(() => Promise.resolve(manage))
  const { open, close } = groupWithRobots()
  const page = await open({ replyText: '进度？' })
  const start = page.props('record') as () => Promise<object>
  expect(await start()).toMatchObject({ digitalId: 'ai1', groupId: 'g1', isAdmin: 0, msg: '进度？' })

  await tell(page, 'robot_ai/loaded')
  expect(focus).toHaveBeenCalledOnce()
  await tell(page, 'robot_ai/today')
  // the page was lost and has begun anew: what was to be asked is asked
  expect(await start()).not.toHaveProperty('msg')
  await tell(page, 'robot_ai/loaded')
  const list = { robotList: [robot], messages: [] }
  expect(posted.map(({ data }) => data)).toEqual([list, list])
  await tell(page, 'robot_ai/add-robot', { channel: 'other' })
  await tell(page, 'robot_ai/manage-robot', { channel: 'ai' })
  expect(manage.mock.calls).toEqual([[{ groupId: 'g1', aiFlag: true }]])

  const question = confirm('可以吗？')
  document.querySelector<HTMLElement>('[role=alertdialog]')!.click()
  expect(close).not.toHaveBeenCalled()
  question.close()
  document.body.click()
  expect(close).toHaveBeenCalledOnce()
})

it('keeps a robot’s page that is left at work until its user has come back to it', async () => {
  const { open, leave, pages, end } = groupWithRobots()
  const first = await open({ replyText: '请假' })
  await tell(first, 'robot_ai/loaded')
  await tell(first, 'robot_ai/waiting', { isBusy: true })
  await leave()
  // another question begins another talk
  const second = await open({ replyText: '订车' })
  await tell(second, 'robot_ai/loaded')
  expect(pages()).toHaveLength(2)
  await leave()
  expect((await open({ replyText: '请假' })).vm).toBe(first.vm)
  await leave()
  await tell(first, 'robot_ai/waiting', { isBusy: false })
  expect((await open({ currentAiRbt: { aiRobotId: 'ai2' } })).vm).not.toBe(first.vm)
  await leave()
  expect((await open()).vm).toBe(first.vm)
  // nobody has read the answer so soon
  await leave()
  expect((await open()).vm).toBe(first.vm)
  await tell(first, 'robot_ai/close')
  expect([pages().length, isTold()]).toEqual([0, false])
  end()
})

it('says of a robot that it has not answered when its page is gone, and then alone', async () => {
  const { open, leave, pages, end } = groupWithRobots()
  const page = await open()
  await tell(page, 'robot_ai/loaded')
  await tell(page, 'robot_ai/waiting', { isBusy: true })
  await leave()
  expect(isTold()).toBe(false)
  page.vm.$emit('started')
  await flushPromises()
  expect([pages().length, isTold()]).toEqual([0, true])
  end()
})
