/*
 * Checks what `buildCollectionPayload` makes of a message: the kind and the shown text, the
 * refusals, the cleaned JSON in `extra`, and one picture out of many. `extra` is JSON whose
 * `content` is JSON text again, so the tests parse it twice.
 */
import { expect, test } from 'vitest'
import { buildCollectionPayload } from './collectionPayload'

const build = (contentType: number, content: unknown, extend?: object) =>
  buildCollectionPayload({
    id: 'm1',
    type: 'chat',
    opposite: { id: '1002' },
    data: { contentType, content, extend },
  })

test.each([
  [2, '你好', undefined, 6, '你好'],
  [2, '正文', { extend_type: 'urlMessage', title: '标题' }, 5, '标题'],
  [2, '正文', { extend_type: 'cardMessage', title: '李四' }, 9, '李四'],
  [18, '正文', { displayText: '显示' }, 6, '显示'],
  [4, { name: 'a.pdf' }, undefined, 7, 'a.pdf'],
  [8, { name: 'a.png' }, undefined, 2, 'a.png'],
  [15, '张三:你好', undefined, 8, '张三:你好'],
  [64, { name: 'v' }, undefined, 3, 'v'],
  [128, { address: '北京' }, undefined, 10, '北京'],
])('keeps a message of type %i with %j %j', (contentType, content, extend, favType, text) =>
  expect(build(contentType, content, extend)).toMatchObject({ favType, content: text }),
)

test('keeps nothing of what has no kind or no conversation', () => {
  // The two fail at different points: type 16 has a content but gets no description, while the
  // empty text stops at the check of `data.content`. The next call has a type that can be kept,
  // but no opposite.
  expect([build(16, { title: 'a' }), build(2, '')]).toEqual([undefined, undefined])
  expect(buildCollectionPayload({ data: { contentType: 64, content: { name: 'v' } } })).toBeUndefined()
})

test('leaves out what belongs to this computer, and changes nothing of the message', () => {
  const content = { name: 'a.pdf', id: 7, fileIco: 'x', location: '/home/me/a.pdf' }
  const extend = { title: 't', reply_message: { id: 'q' } }
  const { content: kept, ...place } = JSON.parse(build(4, content, extend)!.extra)
  expect(place).toEqual({ chatId: '1002', chatType: 'chat' })
  expect(JSON.parse(kept)).toEqual({
    contentType: 4,
    content: { name: 'a.pdf' },
    atuser: [],
    extend: '{"title":"t"}',
  })
  // The removed fields are still in the inputs, because the cleaning works on a copy.
  expect([content.location, extend.reply_message.id]).toEqual(['/home/me/a.pdf', 'q'])
})

test('keeps one picture of a message of texts and pictures', () => {
  const message = { id: 'm1', type: 'chat', data: { extend: { extend_type: 'imageTextMessage' } } }
  // `objId` joins message id and size: 'm1' and 9 give 'm19'. No opposite is needed here, since
  // the picture branch returns before that check.
  const picture = buildCollectionPayload(message, { name: 'p.png', size: 9, from: { id: '1' } })
  expect(picture).toMatchObject({ objId: 'm19', favType: 2, content: 'p.png' })
  expect(JSON.parse(JSON.parse(picture!.extra).content)).toEqual({ content: { name: 'p.png', size: 9 } })
})
