import { mount } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import { resetInitParam } from '../../../container/initParam'
import { enterEnvironment } from '../../../environment'
import { useMsgList } from '../../../store/messages'
import { cardSurroundings } from '../../../testing/fakeVpa'
import VpaResultAction from './VpaResultAction.vue'

it.each([
  ['znbzbx_expensebill', '正在为您打开单据', 1],
  ['nobody_knows', '未能打开单据', 0],
])('opens the bill %s once, and says whether it could', (pk_billtype, text, count) => {
  enterEnvironment({ language: 'zh_CN', scene: 'robot_ai', host: 'https://office.example' })
  resetInitParam()
  const opened = vi.spyOn(window, 'postMessage').mockImplementation(() => {})
  const { global } = cardSurroundings()
  const messages = useMsgList()
  messages.addMsg({ id: 'r', data: { modelID: 106 } })
  // as it comes, escaped once too often
  const bustype = JSON.stringify({ pk_billtype }).replaceAll('"', '\\"')
  const extendParams = { intentionName: 'CommonExpense' }
  const data = { data: { extendParams, content: { showData: { invoiceid: '[7]', bustype } } } }
  const props = { id: 'r', modelID: 106, data }
  expect(mount(VpaResultAction, { props, global }).text()).toBe(text)
  messages.restore(messages.kept())
  expect(mount(VpaResultAction, { props, global }).text()).toBe(text)
  expect(opened).toHaveBeenCalledTimes(count)
  opened.mockRestore()
})
