// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { pageActions } from '#common/pageActions'
import { vuexBridge } from '#common/vuexBridge'
import { copyOf } from '#common/json'
import { messageStage } from '../testing/messageStage'
import { readBusinessCard } from './businessCard'
// loaded before the tests: a busy machine may need longer than they wait
import './BusinessContent.vue'

type Extend = Record<string, unknown>

/**
 * The extend is staged as JSON text, so the tests also cover its parsing.
 */
const stage = () => {
  const world = messageStage()
  const cardMessage = (extend: Extend) => world.message('theirs', { extend: JSON.stringify(extend) })
  return { ...world, cardMessage }
}

test('reads what a card shows from its kind, its address and its language', () => {
  const { cardMessage } = stage()
  const read = (extend: Extend) => readBusinessCard(cardMessage(extend))
  const shapes: [Extend, string][] = [
    [{ extend_type: 'storyMessage', url: 'https://a.example' }, 'upgrade'],
    [{ extend_type: 'urlMessage', url: 'calc://run' }, 'upgrade'],
    [{ extend_type: 'urlMessage', url: 'https://a.example' }, 'general'],
    [{ extend_type: 'chatGroupAppMessage' }, 'table'],
  ]
  expect(shapes.map(([extend]) => read(extend).shape)).toEqual(shapes.map(([, shape]) => shape))

  const zh = {
    title: { content: '新标题' },
    content: { textArray: [{ text: '一' }, { text: '二' }] },
    url: 'https://zh.example',
  }
  // The message has no address of its own, so the one of the variant counts, and the variant's
  // title replaces '旧'. Its two texts become two rows.
  const variant = cardMessage({ extend_type: 'businessTemplateMessage', title: '旧', customData: { zh } })
  // Taken before reading, to show that the variant is laid over a copy and not written into the
  // message.
  const before = copyOf(variant.data)
  const shown = readBusinessCard(variant)
  expect([shown.title, shown.address, shown.rows.map(({ value }) => value)]).toEqual([
    '新标题',
    'https://zh.example',
    ['一', '二'],
  ])
  expect(variant.data).toEqual(before)

  // Six groups meet five colours: the sixth has index 5, and 5 % 5 is 0, so its row equals the
  // first in colour too. Rows given in showTextArray also win over those of the zh variant.
  const showTextArray = Array.from({ length: 6 }, () => ({ 键: '值' }))
  const { rows } = read({ extend_type: 'chatGroupAppMessage', customData: { showTextArray, zh } })
  expect(rows).toHaveLength(6)
  expect(rows[5]).toEqual(rows[0])
  // With both addresses present, a general card opens webUrl and a table opens url.
  const both = { webUrl: 'https://web.example', url: 'https://url.example' }
  expect(read({ extend_type: 'urlMessage', ...both }).address).toBe(both.webUrl)
  expect(read({ extend_type: 'chatGroupAppMessage', ...both }).address).toBe(both.url)
})

test('of a schedule that a member sends he is the creator, whomever he names', () => {
  const { cardMessage, message } = stage()
  const schedule = { extend_type: 'businessMessage', from_type: 25, title: '例会' }
  // Two ways to claim another creator: the content here, the author field in the next card.
  // Neither may replace the name of the sender.
  const named = message('theirs', { content: '1003', extend: JSON.stringify(schedule) })
  const written = cardMessage({ ...schedule, author: { name: '王五' } })
  expect([named, written].map(card => readBusinessCard(card).content)).toEqual([
    '创建人： 李四',
    '创建人： 李四',
  ])
})

test('opens a card once for a double click, and never what could start a program', async () => {
  const { cardMessage, draw } = stage()
  const launched = vi.fn()
  pageActions.launchApp.ownedBy(() => Promise.resolve(launched))
  // The card is drawn only after its component has loaded, hence the wait. The second click lands
  // on the lowest line, and pending imports are settled afterwards, so a late launch would still
  // be noticed.
  const click = async (extend: Extend) => {
    const row = draw({ message: cardMessage({ extend_type: 'urlMessage', title: '链接', ...extend }) })
    await vi.waitFor(() => expect(row.find('.card').exists()).toBe(true))
    await row.get('.card').trigger('click')
    await row.get('.detail').trigger('click')
    await vi.dynamicImportSettled()
  }
  await click({ webUrl: 'file:/etc/passwd' })
  expect(launched).not.toHaveBeenCalled()
  await click({ webUrl: 'https://a.example/x' })
  // The spy is shared by both runs, so a single call also shows that the file address launched
  // nothing.
  await vi.waitFor(() => expect(launched).toHaveBeenCalledOnce())
  expect(launched.mock.calls[0]![0]).toMatchObject({
    url: 'https://a.example/x',
    moduleType: 3,
    safeCheck: true,
  })
})

test('joins the meeting of an invitation, and says when it has no number', async () => {
  const { cardMessage, draw } = stage()
  const joined = vi.fn()
  pageActions.startVideoMeeting.ownedBy(() => Promise.resolve(joined))
  // The sender's name is expected in both runs, even where customData names 王五.
  const join = async (customData: Extend) => {
    const row = draw({ message: cardMessage({ extend_type: 'tencentMeeting', customData }) })
    await vi.waitFor(() => expect(row.find('.detail').exists()).toBe(true))
    expect(row.text()).toContain('李四邀请您参加视频会议')
    await row.get('.detail').trigger('click')
  }
  // whoever sent it invites, and nobody else
  await join({ senderName: '王五' })
  // Without a meetingId the click ends in this message, and the join action is not reached.
  expect(document.body.textContent).toContain('无法进入会议，请确认会议号是否正确')
  expect(joined).not.toHaveBeenCalled()
  // The meetingId arrives as meetingCode, together with the reader's own tenant.
  await join({ senderName: '李四', meetingId: '88', joinUrl: 'https://m.example' })
  await vi.waitFor(() =>
    expect(joined).toHaveBeenCalledWith(
      expect.objectContaining({ openType: 1, meetingCode: '88', tenantId: vuexBridge.getTenantId() }),
    ),
  )
})
