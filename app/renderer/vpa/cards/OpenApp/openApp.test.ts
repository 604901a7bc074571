import { mount } from '@vue/test-utils'
import { nextTick } from 'vue'
import { expect, it, vi } from 'vitest'
import { enterEnvironment } from '../../environment'
import { useCardAction } from '../../facade'
import { useMsgList } from '../../store/messages'
import { cardSurroundings } from '../../testing/fakeVpa'
import OpenApp from './index.vue'

it.each([
  [true, '已为您打开了费用报销'],
  [false, '未能打开费用报销'],
])(
  'opens an application once, and says what the panel tells of it (%s), also later',
  async (isOpened, text) => {
    enterEnvironment({ language: 'zh_CN', scene: 'robot_ai' })
    const post = vi.spyOn(window, 'postMessage').mockImplementation(() => {})
    const { global } = cardSurroundings({ useCardAction })
    useMsgList().addMsg({ id: 'a', data: { modelID: 18 } })
    const appParams = { actionCode: 'robot_open_origin_app', params: { serviceCode: 'expenses' } }
    const data = { text: '正在为您打开费用报销', cardAction: { param: { appParams } } }
    const show = () => mount(OpenApp, { props: { id: 'a', modelID: 18, data }, global })
    const card = show()
    expect(card.text()).toBe('正在为您打开费用报销')
    const answer = { type: 'robot_ai/openApp', data: { isOpened } }
    dispatchEvent(new MessageEvent('message', { data: answer }))
    await nextTick()
    expect(card.text()).toBe(text)
    card.unmount()
    expect(show().text()).toBe(text)
    expect(post).toHaveBeenCalledExactlyOnceWith(
      { type: 'robot_ai/openApp', data: { serviceCode: 'expenses' } },
      '*',
    )
    post.mockRestore()
  },
)
