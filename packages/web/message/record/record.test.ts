/*
 * Checks how the panel shows a chat record and what chatRecordOf gives it. The records are built
 * as messages on the stage and read back by id, so cache, record and panel are tested together.
 * The stage is made anew before each test, and part and record have to be called after that.
 */
import { enableAutoUnmount, flushPromises, mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { KWIMCache, type MessageUpdate } from '#im/cache'
import { stubEndInSight } from '#web/shared/paging/testing/endInSight'
import { messageStage } from '../testing/messageStage'
import { chatRecordOf } from './chatRecord'
import ChatRecordPanel from './ChatRecordPanel.vue'

enableAutoUnmount(afterEach)
let stage: ReturnType<typeof messageStage>
beforeEach(() => {
  stage = messageStage()
})

/**
 * A list that could be read and drawn as one, so that its absence in the panel means something.
 */
const relay = JSON.stringify({
  isSolitaire: true,
  title: '羽毛球',
  createTs: 1e13,
  solitaireList: [{ content: '赵六' }],
})
/**
 * All parts come from the same member of the same group and count as plain text unless data gives
 * another content type.
 */
const part = (id: string, data: object): MessageUpdate => ({
  id,
  type: 'groupchat',
  from: { room: 'g1', roster: '1002' },
  dateline: 1_700_000_000_000,
  data: { contentType: 2, ...data },
})
/**
 * The parts travel inside the message that holds them; only that message is put on the stage.
 */
const record = (title: string, ...messages: MessageUpdate[]) =>
  stage.message('theirsInGroup', { contentType: 15, title, content: '' }, { messages })

it('shows what was sent on as it was written, each with its time', async () => {
  const text = part('a', { content: '#接龙 羽毛球', extend: { customData: relay } })
  // The ending stands twice in the title, and the panel shows it once.
  const message = record('李四的聊天记录的聊天记录', text, part('b', { content: '好' }))
  const panel = mount(ChatRecordPanel, { props: { record: chatRecordOf(message.id, 1) } })
  expect(panel.get('h2').text()).toBe('李四的聊天记录')
  expect(panel.findAll('.ct2-pre').map(row => row.text())).toEqual(['#接龙 羽毛球', '好'])
  // The list appears as the words it was sent with, not as a list to join.
  expect([panel.findAll('time').length, panel.find('.relay').exists()]).toEqual([2, false])
  // it can still be sent on whole
  expect(message.messages?.[0]?.data.extend?.customData).toEqual(relay)
})

it('closes when its sender takes it back', async () => {
  const { id } = record('', part('a', { content: '还没定' }))
  const panel = mount(ChatRecordPanel, { props: { record: chatRecordOf(id, 1) } })
  // Taken back in the cache while the panel is open; the panel has to notice by itself and ask to
  // be closed, once.
  KWIMCache.getMessageManager().updateRevokeMessage(id, '1002')
  await stage.settle()
  expect(panel.emitted('close')).toHaveLength(1)
})

it('gives each record the context of its own files', () => {
  const file = { contentType: 4, content: { name: 'a.md', path: 'p' } }
  // Two records side by side, so that the file of one would show if it got into the context of the
  // other.
  const [withFile, without] = [record('', part('a', file)), record('', part('b', { content: '好' }))]
  // With entity type 2 fileQzId is 0 and not the space of the group. The creator is the member who
  // sent the record, not the group.
  expect(chatRecordOf(withFile.id, 2).fileContext).toMatchObject({
    fileQzId: 0,
    groupId: 'g1',
    creator: '1002',
    creatorName: '李四',
  })
  expect(chatRecordOf(without.id, 2).fileContext).toEqual({})
})

it('draws of a long record what is near the user', async () => {
  // Read anew each time the stub asks, so the test can bring the end into sight later.
  let isNear = false
  stubEndInSight(() => isNear)
  const message = record('', ...Array.from({ length: 90 }, (_, n) => part(`p${n}`, { content: `${n}` })))
  const panel = mount(ChatRecordPanel, { props: { record: chatRecordOf(message.id, 1) } })
  const drawn = () => panel.findAll('.KW_IM-message-item').length
  await flushPromises()
  // With the end out of sight the first ten of the 90 are drawn and no more follow.
  expect(drawn()).toBe(10)
  isNear = true
  // The other id makes it a different record for the panel. With the end now in sight, it goes on
  // drawing until all 90 are there.
  await panel.setProps({ record: { ...chatRecordOf(message.id, 1), id: 'again' } })
  await vi.waitFor(() => expect(drawn()).toBe(90))
  vi.unstubAllGlobals()
})
