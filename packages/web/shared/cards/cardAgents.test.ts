/*
 * Hands a staged group message to `openAgentToPreviewUnknownContent` and watches which of two
 * events follows: `openLightApp` where both the agent and the question are found,
 * `openGroupRobotDetails` where one is missing. `look` varies the message, its sender, its room
 * and the rows that the database holds.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { $eventbus } from '#common/eventbus'
import { conversation } from '#im/database/testing/messages'
import { messageStage } from '#web/message/testing/messageStage'
import { openAgentToPreviewUnknownContent } from './cardAgents'

const opened = vi.fn()
const details = vi.fn()
let stage: ReturnType<typeof messageStage>

beforeEach(() => {
  stage = messageStage()
  const { cache } = stage
  // The groups below carry the same tenant as this space, since `mayAsk` turns away group messages
  // of tenants that the user does not belong to.
  cache.getDigestManager().updateSpaceCache([{ id: '7', name: '公司', tenantId: 'home' }])
  for (const id of ['g1', 'g2']) {
    cache.getGroupManager().updateCache({ id, strong: true, ytenantId: 'home', gid: '51' })
  }
  // Marked as an assistant, 1002 is known by its `digitalId`. The two below carry no such mark:
  // `staff-1` counts as an agent because its id is no member's, while 1003 is a colleague in spite
  // of the `vltUserId`.
  const agent = { isAiAssistant: true, digitalId: '88', photo: '/p.png' }
  cache.getRosterManager().updateCache({ id: '1002', ...agent })
  for (const [id, vltUserId] of Object.entries({ 'staff-1': 'd1', 1003: 'u1003' })) {
    cache.getRosterManager().updateCache({ id, vltUserId })
  }
  opened.mockClear()
  details.mockClear()
  // Vitest runs the function returned here after the test, which ends the listening.
  return $eventbus.hear({ openLightApp: opened, openGroupRobotDetails: details })
})

/** The third message of the group answers the first, which the chat has not loaded. */
async function look({ id = 'g1-3', from = '1002', room = 'g1', stored = [1, 3] } = {}) {
  // 1003 wrote the stored rows, while the card below names 1001 as the one who asked; the expected
  // `rosterInfo` shows that the row is believed.
  const rows = conversation('g1', 3, { sender: 'g1', senderId: '1003.zeq.drumlet' })
  stage.answers.database.message = {
    getMessageByIds: async ({ ids }) =>
      rows.filter((row, index) => ids.includes(row.id) && stored.includes(index + 1)) as never,
  }
  const message = stage.message('theirsInGroup', {}, { id, from: { room, roster: from } })
  const reply = { replyMessageId: 'g1-1', replyUser: '1001' }
  await openAgentToPreviewUnknownContent({ titleZone: { reply } }, message)
  return message
}

test('an agent shows the answer that cannot be drawn, with the question as it is stored', async () => {
  await look()
  expect(details).not.toHaveBeenCalled()
  expect(opened).toHaveBeenCalledExactlyOnceWith({
    openType: 'slide',
    sourceId: 'secretary',
    id: 'ipa_88',
    tenantId: 'home',
    param: expect.objectContaining({
      scene: 'messagePreviewer',
      staffId: '88',
      messageId: 'g1-3',
      replyId: 'g1-1',
      extendParams: expect.objectContaining({
        robotMessage: expect.objectContaining({ messageId: 'g1-3', roomId: 'g1', type: 2 }),
        replyMessage: expect.objectContaining({ messageId: 'g1-1', message: '{"content":"g1 第1条"}' }),
        groupInfo: { imGroupId: 'g1', gid: '51', groupName: '项目组', tenantId: 'home' },
        // whoever the card names
        rosterInfo: expect.objectContaining({ memberId: '1003', name: '王五' }),
      }),
    }),
  })
})

test('so does one that its group does not list, by what its card says', async () => {
  await look({ from: 'staff-1' })
  expect(details).not.toHaveBeenCalled()
  expect(opened.mock.calls).toMatchObject([[{ id: 'ipa_d1', param: { staffId: 'd1' } }]])
})

// The first case ends before the database is read, as there is no agent. In the second the
// question has no row. In the third its row is found, but belongs to `g1` and is dropped for a
// message of `g2`.
test.each([
  ['from somebody who has no agent', { from: '1003' }],
  ['to a question that is not stored', { stored: [3] }],
  ['to a question of another conversation', { id: 'm1', room: 'g2' }],
])('an answer %s opens as far as it can be drawn', async (_, given) => {
  const message = await look(given)
  expect(details).toHaveBeenCalledExactlyOnceWith(message)
  expect(opened).not.toHaveBeenCalled()
})
