import { flushPromises, mount } from '@vue/test-utils'
import { beforeEach, expect, it, vi } from 'vitest'
import { enterEnvironment } from '../../environment'
import { useMsgList } from '../../store/messages'
import { fakeMobileClient, leaveMobileClient } from '../../testing/fakeMobileClient'
import { cardSurroundings } from '../../testing/fakeVpa'
import ContractItem from './ContractItem.vue'

const buttons = ['send_chat', 'call_phone'].map(id => ({ id, param: { appParams: { actionCode: id } } }))
const people = { vltUserId: 'u2001', memberId: '2001', name: '李四', phone: '138****2001' }
const data = { text: '李四的电话', content: { showData: { people, buttons } } }
const opened = vi.spyOn(window, 'open').mockReturnValue(null)
beforeEach(() => void opened.mockClear())

const answers: Record<string, object> = {
  viewFullMobilePermission: { code: 200, data: { alertFlag: '1', msg: '会留下记录' } },
  'viewFullMobile?vltUserId=u2001': { code: 200, data: { fullMobile: '13800002001' } },
}

it('shows a hidden number once the user has agreed, and then offers to call', async () => {
  enterEnvironment({ language: 'zh_CN' })
  const request = vi.fn(async ({ url }: { url: string }) => answers[url.split('/').at(-1)!])
  const openChat = vi.fn()
  const { global, vpa } = cardSurroundings({ request, openChat })
  const card = mount(ContractItem, { props: { id: 'a', modelID: 16, data }, global })
  const names = () => card.findAll('.round').map(button => button.attributes('title'))
  expect(names()).toEqual(['发消息'])

  await card.get('.reveal').trigger('click')
  await vi.waitFor(() => expect(document.body.textContent).toContain('会留下记录'))
  expect(card.text()).toContain('138****2001')
  document.querySelector<HTMLElement>('.confirm-wrapper .theme-btn')!.click()
  await vi.waitFor(() => expect(card.text()).toContain('13800002001'))
  await flushPromises()
  expect(document.body.textContent).not.toContain('加载中')
  expect(names()).toEqual(['发消息', '打电话'])

  const [write, call] = card.findAll('.round')
  await write!.trigger('click')
  expect(openChat).toHaveBeenCalledWith('2001')
  await call!.trigger('click')
  expect(opened).toHaveBeenCalledWith('tel:13800002001')
  expect(vpa.notify).toHaveBeenCalledWith({ action: 'call_phone', data: { phoneNum: '13800002001' } })
})

it('makes the call that was asked for, and not again when the user comes back', async () => {
  const { global } = cardSurroundings()
  const list = useMsgList()
  list.addMsg({ id: 'call', data: { modelID: 16 } })
  const cardAction = { param: { appParams: { actionCode: 'call_phone' } } }
  const content = { showData: { people: { ...people, vltUserId: 'u9', phone: '010-8888' }, buttons } }
  const props = { id: 'call', modelID: 16, data: { text: '正在为您拨打电话', content, cardAction } }
  mount(ContractItem, { props, global }).unmount()
  expect(opened).toHaveBeenCalledExactlyOnceWith('tel:0108888')
  list.restore(list.kept())
  mount(ContractItem, { props, global })
  expect(opened).toHaveBeenCalledOnce()
})

it('leaves calls and chats to the mobile client, where there is one', async () => {
  fakeMobileClient()
  const openChat = vi.fn()
  const { global, vpa } = cardSurroundings({ openChat })
  const content = { showData: { people: { ...people, phone: '10086' }, buttons } }
  const card = mount(ContractItem, {
    props: { id: 'm', modelID: 16, data: { text: '找到了', content } },
    global,
  })
  for (const button of card.findAll('.round')) await button.trigger('click')
  expect(vpa.notify).toHaveBeenCalledTimes(2)
  expect([opened, openChat].map(({ mock }) => mock.calls)).toEqual([[], []])
  leaveMobileClient()
})
