import { enableAutoUnmount, flushPromises, mount } from '@vue/test-utils'
import { defineComponent, h } from 'vue'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { pageActions } from '#common/pageActions'
import { KWIMCache } from '#im/cache'
import { confirm } from '#web/base'
import { messageStage } from '#web/message/testing/messageStage'
import AiDigest from './AiDigest.vue'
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
let start: () => Promise<object>
const AssistantPage = defineComponent({
  name: 'AssistantPage',
  props: { record: { type: Function, required: true } },
  emits: ['message'],
  setup(props, { expose }) {
    start = props.record as typeof start
    expose({ post: (message: (typeof posted)[0]) => posted.push(message), focus })
    return () => h('i')
  },
})

async function open(given: object) {
  posted.length = 0
  const { korvane } = stage.shell
  vi.stubGlobal('korvane', { ...korvane, invoke: async () => '/data' })
  vi.stubGlobal('renderer', { ...stage.shell.renderer, cmdAsync: () => ({ result: '/data/vpa' }) })
  const props = {
    id: 'g1',
    entity: stage.group,
    sceneOfVpa: 'tolva_pc_digest_ai',
    currentAiRbt: {},
    aiRobotList: [robot, { id: 'setting', name: '添加' }] as never,
    replyText: '',
    unread: nothingUnread,
    ...given,
  }
  const panel = mount(AiDigest, { props, global: { stubs: { AssistantPage } } })
  const say = async (type: string, data: object = {}) => {
    panel.getComponent(AssistantPage).vm.$emit('message', { type, data })
    await flushPromises()
  }
  return { panel, say }
}

it('gives the assistant the texts of the conversation that it asks for', async () => {
  conversation('g1', 52)
  const rows = [{ id: 'm1', type: 'groupchat', contentType: 2, content: '开会', from: '1002' }]
  const answer = (({ success }: { success?: (found: object) => void }) => success?.({ g1: rows })) as never
  vi.spyOn(KWIMCache.getMessageManager(), 'getTodayByBatch').mockImplementation(answer)
  const { panel, say } = await open({})
  await say('tolva_pc_digest_ai/loaded')
  await say('robot_ai/today')
  await say('tolva_pc_digest_ai/today', { id: 'nobody' })
  expect(posted).toMatchObject([{ type: 'tolva_pc_digest_ai/today', data: { messages: [{}] } }])
  expect(posted[0]!.data).not.toHaveProperty('groupMessages')
  await say('tolva_pc_digest_ai/close')
  expect(panel.emitted('close')).toHaveLength(1)
})

it('speaks as the chosen robot, and leads to where the group’s robots are managed', async () => {
  const manage = vi.fn()
  pageActions.openGroupRobotManager.ownedBy(() => Promise.resolve(manage))
  const { panel, say } = await open({ sceneOfVpa: 'robot_ai', currentAiRbt: robot, replyText: '进度？' })
  expect(await start()).toMatchObject({ digitalId: 'ai1', groupId: 'g1', isAdmin: 0, msg: '进度？' })

  await say('robot_ai/loaded')
  expect(focus).toHaveBeenCalledOnce()
  await say('robot_ai/today')
  await panel.setProps({ aiRobotList: [] })
  // the page was lost and has begun anew: what was to be asked is asked
  expect(await start()).not.toHaveProperty('msg')
  await say('robot_ai/loaded')
  expect(posted.map(({ data }) => data)).toEqual([
    { robotList: [robot], messages: [] },
    { robotList: [], messages: [] },
    { robotList: [], messages: [] },
  ])
  await say('robot_ai/add-robot', { channel: 'other' })
  await say('robot_ai/manage-robot', { channel: 'ai' })
  expect(manage.mock.calls).toEqual([[{ groupId: 'g1', aiFlag: true }]])

  const question = confirm('可以吗？')
  document.querySelector<HTMLElement>('[role=alertdialog]')!.click()
  expect(panel.emitted('close')).toBeUndefined()
  question.close()
  document.body.click()
  expect(panel.emitted('close')).toHaveLength(1)
})

it('says of a robot that it has not answered yet when the panel closes, and then alone', async () => {
  const given = { sceneOfVpa: 'robot_ai', currentAiRbt: robot }
  for (const isBusy of [false, true]) {
    const { panel, say } = await open(given)
    await say('robot_ai/waiting', { isBusy: true })
    await say('robot_ai/waiting', { isBusy })
    panel.unmount()
    await flushPromises()
    expect(document.body.textContent!.includes('可能已经执行')).toBe(isBusy)
  }
})
