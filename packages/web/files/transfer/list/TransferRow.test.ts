import { mount } from '@vue/test-utils'
import { expect, it } from 'vitest'
import type { LiveTransfer } from '#common/transfer'
import TransferRow from './TransferRow.vue'

it('says in today’s language that a file came from a chat, and else where it lay', () => {
  const placeOf = (navigation: string, sourceType: LiveTransfer['bindInfo']['sourceType']) => {
    const task = { name: 'a.txt', extension: 'txt', state: 'complete', navigation, bindInfo: { sourceType } }
    const props = { task: task as LiveTransfer, isChecked: false, isFinishedMenu: true, keyword: '' }
    return mount(TransferRow, { props }).get('.place').text()
  }
  expect(placeOf('Source: Chat', 'IM')).toBe('来源: 聊天会话')
  expect(placeOf('产品研发部 > 资料', 'library')).toBe('产品研发部 > 资料')
})
