/*
 * Builds messages, folds them with foldMessages and compares a compact string of the outcome with
 * the one expected. Each table row holds a name, the messages in order and that string, so a
 * further case needs only a row.
 */
import { expect, it } from 'vitest'
import { createTestCache } from '#im/cache/testing/testCache'
import { IMMessage } from '#im/cache/messages/message'
import type { MessageUpdate } from '#im/cache/types'
import { foldMessages, isAggregate } from './repeatedTexts'

createTestCache()

/**
 * The content doubles as the id, so an aggregate prints as its text. Changes to single data fields
 * go in `data`: a `data` within `given` would replace the whole object.
 */
const text = (content: string, given: MessageUpdate = {}, data = {}) => {
  const message = new IMMessage({
    id: content,
    type: 'chat',
    from: '1002',
    to: '1001',
    data: { contentType: 2, content, ...data },
    ...given,
  })
  // Set once more after construction, so that the state is certain: 'none' lets a text repeat
  // another, 'sendStart' ends the run.
  return Object.assign(message, { sendState: given.sendState ?? 'none' })
}
const ok = (given?: MessageUpdate, data?: object) => text('ok', given, data)
const revoked = () => text('revoked', {}, { contentType: 13 })

/** An aggregate as "ok×3", with a "+" when the user can join in. */
const shown = (...messages: IMMessage[]) =>
  foldMessages(messages)
    .map(item => (isAggregate(item) ? `${item.id}×${item.arr.length}${item.canInsert ? '+' : ''}` : item.id))
    .join(' ')

// With ok, ok, revoked, ok the three texts fold and the revoked one moves behind them without
// costing the "+". A mention stops only a later copy from joining, not the first text.
it.each([
  ['two', [ok(), ok()], 'ok ok'],
  ['three', [ok(), ok(), ok()], 'ok×3+'],
  ['a revoked one between them', [ok(), ok(), revoked(), ok()], 'ok×3+ revoked'],
  ['another text between them', [ok(), ok(), text('hi'), ok()], 'ok ok hi ok'],
  ['something after them', [ok(), ok(), ok(), text('hi')], 'ok×3 hi'],
  ['two runs', [ok(), ok(), ok(), text('a'), text('a'), text('a')], 'ok×3 a×3+'],
  ['an unsent one', [ok(), ok(), ok({ sendState: 'sendStart' })], 'ok ok ok'],
  ['one that mentions somebody', [ok(), ok(), ok({}, { atuser: ['1003'] })], 'ok ok ok'],
  ['a mention at the beginning', [ok({}, { atuser: ['1003'] }), ok(), ok()], 'ok×3+'],
  ['a deleted one', [ok(), ok({ deleteMsg: true }), ok()], 'ok ok'],
  ['a deleted one more', [ok(), ok(), text('no', { deleteMsg: true }), ok()], 'ok×3+'],
  ['cards', [1, 2, 3].map(() => ok({}, { extend: { extend_type: 'universalMessage' } })), 'ok ok ok'],
  ['an urgent one', [ok(), ok(), ok({ urgentInfo: { id: 'ok' } })], 'ok ok ok'],
])('folds repeated texts: %s', (_, messages, items) => {
  expect(shown(...messages)).toBe(items)
})
