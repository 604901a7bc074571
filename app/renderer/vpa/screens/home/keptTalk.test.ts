import { enableAutoUnmount, mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { nextTick, toRef } from 'vue'
import ProgressBar from '../../cards/FK/UploadInvoice/ProgressBar.vue'
import TravelOrder from '../../cards/FK/TravelOrder/TravelOrder.vue'
import ISay from '../../cards/ISay.vue'
import StreamText from '../../cards/StreamText.vue'
import { beginTalk, continueTalk } from '../../chat/addressee'
import { enterEnvironment } from '../../environment'
import { forget, setChatId } from '../../facade/conversation'
import { setRobot } from '../../facade/robots'
import { __shared } from '../../shared'
import { useInput } from '../../store/input'
import { useMsgList } from '../../store/messages'
import { cardSurroundings } from '../../testing/fakeVpa'
import type { CardRecord } from '../../types'
import { useKeptText } from '../../util/keptHere'
import { useKeptTalk } from './keptTalk'

enableAutoUnmount(afterEach)
beforeEach(() => localStorage.clear())

/** The page is loaded, and the user looks at it. */
function open(userId = '1001') {
  enterEnvironment({ language: 'zh_CN', sysid: 'daily', settings: { userId } })
  const sendMessage = vi.fn(() => true)
  const { global } = cardSurroundings({ sendMessage })
  let isKept = false
  const setup = () => {
    isKept = useKeptTalk()
    useKeptText(toRef(useInput(), 'value'))
    return () => ''
  }
  mount({ setup }, { global })
  return { isKept, global, sendMessage, messages: useMsgList(), input: useInput() }
}

it('goes on with the talk after another chat, with the answers as they came', async () => {
  const { messages, input } = open()
  messages.addMsg({ id: 'hello-hi', data: { modelID: 'Hello/v2/Hi' } })
  messages.addMsg({ id: 'a', data: { modelID: 'StreamText', question: '几点？' } })
  messages.setMeta('a', {
    status: 'generated',
    answer: { text: '十点', feedbackId: '', similar: ['为什么？'] },
  })
  input.robot = { id: 'r', digitalCode: 'travel', name: '出行助手' }
  input.value = '还没问'
  setChatId('c7')
  await nextTick()

  const again = open()
  expect([again.isKept, again.input.value, __shared.robot.digitalCode, __shared.chatId]).toEqual([
    true,
    '还没问',
    'travel',
    'c7',
  ])
  const fetching = vi.spyOn(globalThis, 'fetch')
  const { id, data } = again.messages.list[1]!
  const card = mount(StreamText, { props: { id, data }, global: again.global })
  expect(card.text()).toMatch(/十点.*为什么？/s)
  expect(fetching).not.toHaveBeenCalled()

  const other = open('1002')
  expect([other.isKept, other.messages.list, other.input.value]).toEqual([false, [], ''])
})

it('keeps what is pressed in an answer within its talk, also after another chat', async () => {
  const { messages } = open()
  const ask = (msg: string, chatId: string) => {
    messages.addISay({ msg })
    messages.addMsg({ data: { modelID: 1 } })
    continueTalk(__shared.talk, chatId)
    return messages.list.at(-1)!.id
  }
  forget()
  const first = ask('列表', 'c7')
  // another assistant begins a talk of its own, and the earlier answers stay
  beginTalk()
  const second = ask('报销', 'c8')
  await nextTick()

  const again = open()
  const talks = () => [first, second].map(answer => again.messages.speakerAt(answer)?.chatId)
  expect(talks()).toEqual(['c7', 'c8'])
  continueTalk(__shared.talk, 'c9')
  expect([...talks(), __shared.chatId]).toEqual(['c7', 'c9', 'c9'])
})

it('asks nothing again that was on its way when the page ended, and says that no answer has come', async () => {
  async function askAndLeave(begun: CardRecord[] = []) {
    localStorage.clear()
    const { messages } = open()
    messages.addISay({ msg: '帮我请假' })
    messages.setMeta(messages.list[0]!.id, { sent: true })
    for (const data of begun) messages.addMsg({ data })
    await nextTick()
    return open()
  }
  const { meta, list, isBusy } = (await askAndLeave()).messages
  expect([meta[list[0]!.id]?.sent, isBusy]).toEqual([true, false])

  const { global, messages } = await askAndLeave([{ modelID: 'StreamText', question: '帮我请假' }])
  const fetching = vi.spyOn(globalThis, 'fetch').mockClear()
  const { id, data } = messages.list[1]!
  const card = mount(StreamText, { props: { id, data }, global })
  expect(fetching).not.toHaveBeenCalled()
  expect(card.text()).toContain('抱歉，生成时发生错误')
})

it('keeps as much of the talk as there is room for, and nothing that is older than the rest', async () => {
  const first = open()
  first.messages.addMsg({ data: { modelID: 1, text: '第一' } })
  await nextTick()
  const write = localStorage.setItem.bind(localStorage)
  let room = 0
  const writing = vi.spyOn(localStorage, 'setItem').mockImplementation((name, text) => {
    if (text.length > room) throw new Error('QuotaExceededError')
    write(name, text)
  })
  const picture = `<img src="data:image/png;base64,${'A'.repeat(20_000)}">`
  for (const text of ['第二'.repeat(2000), `${picture}第三`, '第四', '第五']) {
    first.messages.addMsg({ data: { modelID: 1, text } })
  }
  const textsWith = async (signs: number) => {
    room = signs
    first.messages.addMsg({ data: { modelID: 1, text: '还有' } })
    await nextTick()
    return open().messages.list.map(({ data }) => String(data.text).slice(0, 12))
  }
  expect(await textsWith(90_000)).toHaveLength(6)
  expect(await textsWith(10_000)).toEqual([
    '第一',
    '第二'.repeat(6),
    '<img src="">',
    '第四',
    '第五',
    '还有',
    '还有',
  ])
  expect(await textsWith(2000)).toEqual(['还有', '还有', '还有'])
  expect(await textsWith(50)).toEqual([])
  writing.mockRestore()
})

it('writes nothing while it draws the talk again, which may hold a photograph', async () => {
  const { messages } = open()
  for (const msg of ['几点？', '在哪里？']) {
    messages.addISay({ msg })
    messages.addMsg({ data: { modelID: 1 } })
  }
  for (const { id } of messages.list) messages.setMeta(id, { sent: true })
  await nextTick()

  const again = open()
  const writing = vi.spyOn(localStorage, 'setItem')
  for (const { id, data } of again.messages.list.filter(item => item.data.modelID === 'ISay')) {
    mount(ISay, { props: { id, data, record: data }, global: again.global })
    await nextTick()
  }
  expect(writing).not.toHaveBeenCalled()
  writing.mockRestore()
})

it('lets a card of earlier answer nothing by itself', async () => {
  const card = { modelID: 111, extendParams: { type: 'apply' }, showData: { content: [{ id: 'only' }] } }
  const draw = ({ messages, global, sendMessage }: ReturnType<typeof open>) => {
    const { id, data } = messages.list[0]!
    mount(TravelOrder, { props: { id, modelID: 111, data: { data } }, global })
    return sendMessage.mock.calls.length
  }
  const first = open()
  first.messages.addMsg({ data: card })
  expect(draw(first)).toBe(1)
  await nextTick()
  expect(draw(open())).toBe(0)
})

it('goes on gathering bills after another chat, and says that it is done when they are there', async () => {
  vi.useFakeTimers()
  let data: object = {}
  vi.spyOn(globalThis, 'fetch').mockImplementation(async () => Response.json({ data }))
  const draw = ({ messages, global }: ReturnType<typeof open>) =>
    mount(ProgressBar, { props: { id: messages.list[0]!.id, data: {} }, global })
  const first = open()
  first.messages.addMsg({ data: { modelID: 106 } })
  const before = draw(first)
  await vi.advanceTimersByTimeAsync(6000)
  before.unmount()

  const again = open()
  const card = draw(again)
  await vi.advanceTimersByTimeAsync(6000)
  expect(card.text()).toContain('账单采集中')
  data = { exptallydataVOs: [] }
  await vi.advanceTimersByTimeAsync(6000)
  expect([card.text(), again.sendMessage.mock.calls]).toEqual([
    expect.stringContaining('采集完成'),
    [[{ msg: '505', display: false }]],
  ])
  const last = open()
  expect(draw(last).text()).toContain('采集完成')
  await vi.advanceTimersByTimeAsync(9000)
  expect(last.sendMessage).not.toHaveBeenCalled()
  vi.useRealTimers()
})

it('stays with the assistant that was chosen last, whichever answer comes first', async () => {
  const { input, messages } = open()
  const answers: (() => void)[] = []
  vi.spyOn(globalThis, 'fetch').mockImplementation((_url, options) => {
    const { digitalCode } = JSON.parse(String(options?.body)) as { digitalCode: string }
    return new Promise(done => answers.push(() => done(Response.json({ data: { digitalCode } }))))
  })
  const first = setRobot({ digitalCode: 'travel' })
  const second = setRobot({ digitalCode: 'office' })
  messages.addISay({ msg: '几点？' })
  for (const answer of answers.toReversed()) answer()
  await Promise.all([first, second])
  expect([input.robot.digitalCode, __shared.robot.digitalCode]).toEqual(['office', 'office'])
  expect(messages.list).toHaveLength(2)
})
