// @vitest-environment happy-dom
import { flushPromises } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { pageActions } from '#common/pageActions'
import { IMMessage } from '#im/cache/messages/message'
import type {
  acceptScheduleInvite,
  agreeCalendarShare,
  rejectScheduleInvite,
} from '#http/callbacks/schedules'
import { answerInvitation } from '#web/shared/notifications/invitations'
import { openScheduleConflictDialog } from '#web/shared/notifications/openScheduleConflictDialog'
import { messageStage } from '../testing/messageStage'
import { notificationMarkup } from './notificationText'
// loaded before the tests: a busy machine may need longer than they wait
import './NotificationContent.vue'

const refuse = vi.hoisted(() => vi.fn<typeof rejectScheduleInvite>())
const accept = vi.hoisted(() => vi.fn<typeof acceptScheduleInvite>())
const agree = vi.hoisted(() => vi.fn<typeof agreeCalendarShare>())
// Only these three calls are replaced; the rest of the module stays real for whoever else imports
// it.
vi.mock(import('#http/callbacks/schedules'), async original => ({
  ...(await original()),
  rejectScheduleInvite: refuse,
  acceptScheduleInvite: accept,
  agreeCalendarShare: agree,
}))

/**
 * Type 25 together with a kind that starts with schedule_invite is what notificationMarkup takes
 * for an invitation. The highlight stands inside the content, so that a missing emphasis is due to
 * the state and not to the words.
 */
const invitation = {
  type: 25,
  type_detail: 'schedule_invite',
  title: '日程邀请',
  content: '邀请你参加评审',
  highlight: '评审',
  srcData: { sid: 's1' },
}

/**
 * Adds a helper that sends its object the way a notification comes, as a JSON string under zeqdata
 * in the extend of a message from the other side.
 */
function stage() {
  const world = messageStage()
  const notification = (zeqdata: object) => world.message('theirs', { extend: JSON.stringify({ zeqdata }) })
  return { ...world, notification }
}

test('emphasises the first place of the phrase, and never cuts a tag', () => {
  const { notification } = stage()
  const markup = (content: string, highlight: string) =>
    notificationMarkup(notification({ content, highlight }))
  const mark = (text: string) => `<span class="highlight">${text}</span>`
  expect(markup('评审和评审', '评审')).toBe(`${mark('评审')}和评审`)
  // The phrase runs across the end of a tag. As text the markup reads "去2.0 评审", the phrase covers
  // places 1 to 7, and each of the two text nodes it touches gets a span of its own.
  expect(markup('去<b>2.0</b> 评审', '<b>2.0</b> 评审')).toBe(`去<b>${mark('2.0')}</b>${mark(' 评审')}`)
  // The same letter in an attribute is no text and does not count as the first place.
  expect(markup('<p title="b">b</p>', 'b')).toBe(`<p title="b">${mark('b')}</p>`)
  expect(markup('@12_34@你好 @1@', '')).toBe('你好 @1@')
  // Both inputs almost match a pattern again and again without ever completing it. A pattern that
  // goes back over them from each place would run into the time limit of the test.
  const long = '@1'.padEnd(150_000, '1')
  expect(markup(long, '<'.repeat(100_000))).toBe(long)
  expect(markup('<img src="x" onerror="alert(1)">图', '图')).not.toContain('onerror')
  const refused = notification(invitation)
  // Pending 2 is the refused state, in which the content comes back without a span.
  refused.notify!.pending = 2
  expect(notificationMarkup(refused)).toBe('邀请你参加评审')
})

test('keeps a written reason until the service has taken the refusal', async () => {
  const { notification, draw, settle } = stage()
  const invited = notification(invitation)
  const row = draw({ message: invited })
  // The content appears some time after the row is drawn, so the buttons have to be waited for.
  await vi.waitFor(() => expect(row.find('.buttons').exists()).toBe(true))
  await row.get('.buttons button').trigger('click')
  const dialog = () => document.querySelector<HTMLElement>('.reason')
  const area = dialog()!.querySelector('textarea')!
  // Two characters 300 times make 600, which the input handler has to cut to 500.
  area.value = '出差'.repeat(300)
  area.dispatchEvent(new Event('input'))
  await settle()
  expect(area.value).toHaveLength(500)
  expect(dialog()!.textContent).toContain('500/500')

  const confirm = async () => {
    dialog()!.querySelector<HTMLElement>('.theme-btn')!.click()
    await settle()
  }
  // Answers one call only, through error. The dialog has to stay open with the reason in it, so
  // that the next confirm can send the same words.
  refuse.mockImplementationOnce(async ({ error }) => error?.({ msg: '日程服务繁忙', code: 500 }))
  await confirm()
  expect(document.body.textContent).toContain('日程服务繁忙')
  expect(area.value).toHaveLength(500)

  refuse.mockImplementationOnce(async ({ success }) => success?.())
  await confirm()
  // The area was fetched before the dialog closed and keeps its value when detached, so it can
  // still be compared with what was sent.
  expect(refuse.mock.lastCall![0]).toMatchObject({ scheduleId: 's1', rejectReason: area.value })
  expect(dialog()).toBeNull()
  expect(invited.notify!.pending).toBe(2)
  expect(row.find('.buttons').exists()).toBe(false)
})

test('accepts an appointment at the time of another one only when the user goes on', async () => {
  const { notification, draw, settle } = stage()
  // The start has ten digits and the end thirteen. Read as seconds and as milliseconds they lie
  // 5400 seconds, an hour and a half, apart.
  const own = { title: '周会', status: 1, startTime: 1_709_600_400, endTime: 1_709_605_800_000 }
  // Takes the place of the page's own check and finds a conflict each time. Whether the invitation
  // is accepted then hangs on the callback that the dialog is given.
  pageActions.checkScheduleConflict.ownedBy(async () => ({ callback }) => {
    openScheduleConflictDialog({ conflictList: [own], callback })
  })
  const invited = notification(invitation)
  const row = draw({ message: invited })
  await vi.waitFor(() => expect(row.find('.buttons').exists()).toBe(true))
  // Goes through both questions, first the one about the sender and then the one about the
  // conflict. The index picks the last button: 0 gives up, 1 goes on.
  const answer = async (index: number) => {
    await row.findAll('.buttons button')[1]!.trigger('click')
    await settle()
    const question = document.querySelector('.confirm-wrapper')!
    expect(question.textContent).toContain('接受李四在聊天中发来的日程邀请？')
    question.querySelector<HTMLElement>('.theme-btn')!.click()
    await settle()
    const dialog = document.querySelector('.conflict')!
    expect(dialog.textContent).toContain('周会已接受')
    dialog.querySelectorAll<HTMLElement>('footer button')[index]!.click()
    await settle()
    expect(document.querySelector('.conflict')).toBeNull()
  }
  // Set for the whole test and not for one call, since the first round must leave it unused.
  accept.mockImplementation(async ({ success }) => success?.())
  await answer(0)
  expect(accept).not.toHaveBeenCalled()
  await answer(1)
  expect(accept).toHaveBeenCalledOnce()
  expect(row.text()).toContain('已接受')
})

test('asks before it answers what a member wrote as an invitation, and the service’s own at once', async () => {
  const { message } = stage()
  const share = { ...invitation, type_detail: 'calendar_share_invite', srcData: { sid: 'anything' } }
  const given = message('theirs', { extend: JSON.stringify({ zeqdata: share }) })
  // Not awaited here, because the promise settles only once the question below is answered;
  // waiting at this point would hang the test.
  const press = answerInvitation(given, true)
  await flushPromises()
  document.querySelector<HTMLElement>('.confirm-wrapper footer button')!.click()
  await press
  expect(agree).not.toHaveBeenCalled()
  // The sender is the same for the next two messages. Only the one that the stage has taken in is
  // answered without a question, the one built by hand is not.
  const account = { type: 'pubaccount', from: { room: 'notify_app', roster: 'notify_app' } } as const
  const data = { contentType: 2, content: '', extend: JSON.stringify({ zeqdata: share }) }
  // a chat record may name any sender
  const ofRecord = new IMMessage({ ...account, id: 'r1', data })
  // Its question stays open, so the promise is left alone and only the absence of a call is
  // checked.
  void answerInvitation(ofRecord, true)
  await flushPromises()
  expect(agree).not.toHaveBeenCalled()
  await answerInvitation(message('theirs', {}, { ...account, data }), true)
  expect(agree.mock.lastCall![0]).toMatchObject({ scheduleId: 'anything' })
})
