import { mount } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import { enterEnvironment } from '../../environment'
import { useCardAction } from '../../facade'
import { useMsgList } from '../../store/messages'
import { cardSurroundings } from '../../testing/fakeVpa'
import OpenApp from './index.vue'

it('opens an application once, and says so also when the user comes back', async () => {
  enterEnvironment({ language: 'zh_CN', scene: 'robot_ai' })
  const post = vi.spyOn(window, 'postMessage').mockImplementation(() => {})
  const { global } = cardSurroundings({ useCardAction })
  useMsgList().addMsg({ id: 'a', data: { modelID: 18 } })
  const appParams = { actionCode: 'robot_open_origin_app', params: { serviceCode: 'expenses' } }
  const data = { text: '正在为您打开费用报销', cardAction: { param: { appParams } } }
  for (const _visit of [1, 2]) {
    const card = mount(OpenApp, { props: { id: 'a', modelID: 18, data }, global })
    await card.vm.$nextTick()
    expect(card.text()).toBe('已为您打开了费用报销')
    card.unmount()
  }
  expect(post).toHaveBeenCalledExactlyOnceWith(
    { type: 'robot_ai/openApp', data: { serviceCode: 'expenses' } },
    '*',
  )
  post.mockRestore()
})
