// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { KWIMCache } from '#im/cache'
import { messageStage } from '../testing/messageStage'
import { readLiveCard } from './liveCard'

/**
 * `given` is spread last, so it can override any of the defaults.
 */
const button = (sortNum: number, given: object = {}) => ({
  id: `b${sortNum}`,
  name: { 'zh-CN': `按钮${sortNum}` },
  type: 'processable',
  sortNum,
  ...given,
})

test('names and colours the state of approvals and notices', () => {
  messageStage()
  const look = (card: object) => {
    const { state, colourKey } = readLiveCard({ targetUser: [], build() {}, ...card } as never)
    return [state, colourKey]
  }
  // A state in the application's own words wins: a known one gets its key, another one `CUSTOM`.
  // `stateDefault` counts only without it. Cards from other sources keep `notify` whatever their
  // state, and the source may be a number or text.
  expect(look({ source: '1082', state: '已完成' })).toEqual(['已完成', 'COMPLETE'])
  expect(look({ source: 1082, state: '审批中' })).toEqual(['审批中', 'CUSTOM'])
  expect(look({ source: '1082', stateDefault: 'REJECT' })).toEqual(['已退回', 'REJECT'])
  expect(look({ source: '7', state: '已完成' })).toEqual(['已完成', 'notify'])
})

test('offers the first three buttons, asks the service once, and shows the new state alone', async () => {
  const { message, draw, settle } = messageStage()
  const card = message('theirs', {
    extend: JSON.stringify({ extend_type: 'liveCardMessages', customData: { id: 'c1' } }),
  })
  const update = (liveCardInfo: Record<string, unknown>) =>
    KWIMCache.getMessageManager().updateCache({ id: card.id, liveCardLoadState: 'loaded', liveCardInfo })
  // The first button is for somebody else and drops out before three are taken. That leaves 1, 2
  // and 3, which are then sorted downwards; 4 and 5 stay hidden despite their higher numbers.
  const buttons = [button(9, { authUsers: ['other'] }), ...[1, 2, 3, 4, 5].map(number => button(number))]
  update({ id: 'c1', source: '1082', stateDefault: 'CREATE', title: '出差', buttons })
  // The request does nothing by itself, so the test can hold the answer back and give it through
  // the callbacks.
  const process = vi.spyOn(KWIMCache.getMessageManager(), 'processLiveCard').mockReturnValue()
  const row = draw({ message: card })
  await vi.waitFor(() => expect(row.find('.card').exists()).toBe(true))
  expect(row.findAll('.buttons button').map(one => one.text())).toEqual(['按钮3', '按钮2', '按钮1'])

  // whichever button comes first decides
  await row.findAll('.buttons button')[0]!.trigger('click')
  await row.findAll('.buttons button')[1]!.trigger('click')
  expect(process).toHaveBeenCalledOnce()
  // A failure frees the card, so its buttons work again in the loop below.
  process.mock.calls[0]![0].error?.('审批服务繁忙')
  expect(document.body.textContent).toContain('审批服务繁忙')
  // Flag 2 shows no words and leaves the card open for another press; flag 0 shows them and marks
  // it as decided.
  for (const [flag, msg] of [
    [2, '内部状态'],
    [0, '已同意'],
  ]) {
    await row.get('.buttons button').trigger('click')
    process.mock.lastCall![0].success?.({ flag, msg })
  }
  expect(document.body.textContent).toContain('已同意')
  expect(document.body.textContent).not.toContain('内部状态')
  await row.findAll('.buttons button')[1]!.trigger('click')
  // One press before the loop and two within it. The last one is ignored, as the card is decided
  // though its buttons are still drawn.
  expect(process).toHaveBeenCalledTimes(3)

  update({ id: 'c1', source: '1082', stateDefault: 'COMPLETE', title: '出差' })
  await settle()
  expect(row.find('.buttons').exists()).toBe(false)
  expect(row.text()).toContain('已完成')
})

test('decides nothing that the message says itself', async () => {
  const { message, draw } = messageStage()
  // These fields stand in the message's own extension, not in information loaded for the card. Its
  // title may be shown, but its buttons must not appear.
  const forged = {
    id: 'approval-1',
    source: '1082',
    buttons: [button(1)],
    card_message: { title: '团建报名' },
  }
  const extend = JSON.stringify({ extend_type: 'liveCardMessages', customData: { id: 'c1' }, ...forged })
  const row = draw({ message: message('theirs', { contentType: 18, extend }) })
  await vi.waitFor(() => expect(row.text()).toContain('团建报名'))
  expect(row.find('.buttons').exists()).toBe(false)
})
