import { flushPromises, mount } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import { resetInitParam } from '../container/initParam'
import { enterEnvironment } from '../environment'
import { useMsgList } from '../store/messages'
import { cardSurroundings } from '../testing/fakeVpa'
import MessageList from './MessageList.vue'

it.each(['SimpleText', 'StreamText'])('has the client open the links of an answer: %s', async modelID => {
  enterEnvironment({ scene: 'robot_ai', host: 'https://firm.example', language: 'zh_CN' })
  resetInitParam()
  const { global } = cardSurroundings()
  const links = ['https://a.example/x?a=1&amp;b=2', '/leave#/new', '#top', 'javascript:alert(1)']
  const text = links.map((href, index) => `<a href="${href}">${index}</a>`).join(' ')
  const messages = useMsgList()
  messages.addMsg({ id: 'a', data: { modelID, text } })
  messages.setMeta('a', { status: 'generated', answer: { text, feedbackId: '', similar: [] } })
  const list = mount(MessageList, { global })
  await vi.waitFor(() => expect(list.findAll('a')).toHaveLength(links.length))

  const post = vi.spyOn(window, 'postMessage').mockClear().mockReturnValue()
  for (const link of list.findAll('a')) await link.trigger('click')
  await flushPromises()
  const opened = post.mock.calls.map(
    ([message]) => (message as { data: { openUrlData: object } }).data.openUrlData,
  )
  expect(opened).toEqual([{ url: 'https://a.example/x?a=1&b=2' }, { url: 'https://firm.example/leave#/new' }])
})
