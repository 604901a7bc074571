import { expect, it } from 'vitest'
import { getImageTextPlainText, getMessagePlainText } from './cards'

it('takes the words out of cards, whether they come as records or as JSON', () => {
  const card = {
    replyText: '引用',
    contentZone: [
      { type: 'textView', data: { text: '一' } },
      { type: 'gapView' },
      { type: 'linkView', data: { showText: '二' } },
      { type: 'multiLinkView', multiData: [{ showText: '三' }, { showText: '四' }] },
      { type: 'markdownView', data: { text: '## **五**\n\n见 [六](https://a.example/)' } },
    ],
  }
  const message = {
    content: '正文',
    extend: { extend_type: 'universalMessage', customData: JSON.stringify(card) },
  }
  expect(getMessagePlainText(message, 'copy')).toBe('一\n二\n三\n四\n五\n见 六')
  expect(getMessagePlainText(message, 'reply')).toBe('引用')
  expect(getMessagePlainText({ ...message, extend: 'broken' }, 'copy')).toBe('正文')

  const views = [
    { type: 'textView', data: { text: '甲' } },
    { type: 'imageView' },
    { type: 'textView', data: { text: '乙' } },
  ]
  const mixed = { extend: JSON.stringify({ extend_type: 'imageTextMessage', customData: { views } }) }
  expect(getImageTextPlainText(mixed)).toBe('甲\n乙')
  expect(getImageTextPlainText(message)).toBeUndefined()
})
