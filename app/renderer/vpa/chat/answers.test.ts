/*
 * Runs streamed answers through the real card, store and request code, against a small HTTP server
 * in the same process. A test sets `reply` before it asks, and reads `asked` and `address`
 * afterwards; the server's handler is the link between them. `answer` mounts the card and waits
 * until the conversation is free again. Where the timing or the breaking of a line matters,
 * `fetch` is replaced instead, and a `FakeClock` makes minutes of silence pass at once.
 */
import { type Server, createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { flushPromises, mount } from '@vue/test-utils'
import { afterAll, afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { FakeClock } from '#common/testing/fakeClock'
import StreamText from '../cards/StreamText.vue'
import { initParam, resetInitParam } from '../container/initParam'
import { enterEnvironment, jxEnv } from '../environment'
import { chooseRobot } from '../facade/robots'
import { __shared } from '../shared'
import { useMsgList } from '../store/messages'
import { useRobots } from '../store/robots'
import { useSettings } from '../store/settings'
import { cardSurroundings } from '../testing/fakeVpa'
import type { AnswerItem } from '../types'
import type { Addressee } from './addressee'
import { openStream } from './eventStream'
import { sendQuestion } from './sendQuestion'
import { streamPromptTemplate } from './streams'

/** What the robot answers, and what it was asked. */
let reply: { status?: number; type?: string; body: string }
/**
 * The body of the latest question. Lookups of a tenant's home leave it alone.
 */
let asked: Record<string, unknown>
let address: string
/** Where a robot's tenant lives. */
let tellHome: () => string
let server: Server

beforeAll(async () => {
  server = createServer((request, response) => {
    let body = ''
    request.on('data', piece => (body += piece))
    request.on('end', () => {
      address = request.url!
      if (address.endsWith('/domain')) {
        // Answers `findHome`. What `tellHome` gives becomes the host of the question, and the
        // group ends up in its address as `?tmptg=group`. A test whose robot has another tenant
        // must set `tellHome` first.
        return response.end(JSON.stringify({ data: { workbenchUrl: tellHome(), tenantGroup: 'group' } }))
      }
      asked = JSON.parse(body) as typeof asked
      response.writeHead(reply.status ?? 200, { 'Content-Type': reply.type ?? 'text/event-stream' })
      response.end(reply.body)
    })
  })
  // Port 0 lets the system pick a free one. It is known once the server listens, and `beforeEach`
  // needs it for the host.
  await new Promise<void>(done => server.listen(0, '127.0.0.1', done))
})
afterAll(() => server.close())
// Puts the real `fetch` back, without which the tests that talk to the server would get a mocked
// answer.
afterEach(() => void vi.restoreAllMocks())

/**
 * Each record becomes one server event, which the blank line closes: `{ result: '好' }` gives
 * `data: {"result":"好"}` and two line breaks.
 */
const frames = (...records: object[]) => records.map(record => `data: ${JSON.stringify(record)}\n\n`).join('')

let surroundings: ReturnType<typeof cardSurroundings>
beforeEach(() => {
  enterEnvironment({
    language: 'zh_CN',
    host: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    scene: 'robot_ai',
  })
  resetInitParam()
  surroundings = cardSurroundings()
})

/** Asks, and waits for the answer's end. */
async function answer(question = '你好') {
  // The entry has to be in the list before the card is mounted, as other entries may take its
  // place there. The button `asked` is the one that `needConfirm` names; it starts at "1" and the
  // end of the answer sets it to "2" or "0".
  const messages = useMsgList()
  messages.addMsg({ id: 'a', data: { modelID: 'StreamText' } })
  messages.setBtnStatus({ id: 'asked', status: '1', btnList: [{ name: question }] })
  const props = { id: 'a', data: { question, param: { text: question, needConfirm: 'asked' } } }
  const card = mount(StreamText, { props, global: surroundings.global })
  // The reply crosses a real socket, so no fixed number of ticks would do. The flush afterwards
  // lets the card draw what came last.
  await vi.waitFor(() => expect(messages.isBusy).toBe(false))
  await flushPromises()
  return card
}

it('shows an answer when it is whole, with what one may ask next', async () => {
  // The first frame carries a chain of thought and is dropped with its `result`. The other two are
  // joined into one text, whose image must not keep its `onerror`, and the last one brings the
  // end.
  reply = {
    body: frames(
      { thoughtChainResponses: [{}], result: '想' },
      { result: '1 < 2 <b>对</b>' },
      {
        result: '<img src=x onerror=alert(1)>',
        finishReason: 'stop',
        similarQuestions: ['为什么？'],
        chatId: 'c7',
      },
    ),
  }
  Object.assign(initParam, { robotVersion: 'v3', tenantid: 't1' })
  useSettings().voiceOn = 'on'
  const card = await answer()
  expect(surroundings.vpa.startSpeak).toHaveBeenCalledWith(expect.objectContaining({ text: '1 < 2 对' }))
  // `streamBody` sets `v2` itself, so the `v3` of `initParam` must not show up in the body. The
  // scene `robot_ai` makes `chatSource` 2005 and leaves `chatSourceType` out.
  expect(asked).toMatchObject({
    msg: '你好',
    robotVersion: 'v2',
    chatSource: 2005,
    tenantid: 't1',
    chatId: '1',
  })
  expect(asked).not.toHaveProperty('chatSourceType')
  expect(card.find('.text b').text()).toBe('对')
  expect(card.html()).not.toMatch(/onerror|想/)
  await card.get('.row').trigger('click')
  expect(surroundings.vpa.sendMessage).toHaveBeenCalledWith({ msg: '为什么？' })
})

// Each row gives the reply, a text expected in the new entry and the button's last status. JSON
// goes from `onRefused` as code "-99" to `readReply`, whatever its status, while the stream
// without text reaches `becomePlain` from its last frame. Refusals settle the button with "0", and
// their words are escaped.
it.each([
  [
    'a plain reply',
    {
      type: 'application/json',
      body: '{"code":"200","data":{"responses":[{"data":{"modelID":1,"text":"好"}}]}}',
    },
    '好',
    '2',
  ],
  [
    'entries without text',
    { body: frames({ responses: [{ data: { modelID: 1, text: '好' } }], finishReason: 'stop' }) },
    '好',
    '2',
  ],
  [
    'the service’s own refusal',
    { status: 500, type: 'application/json', body: '{"code":"500","msg":"余额<10元"}' },
    '余额&#60;10元',
    '0',
  ],
  [
    'a reply without a word',
    { status: 500, type: 'application/json', body: '{}' },
    '对不起，请求出错啦，请您稍后重试！',
    '0',
  ],
])(
  'puts the entries of %s in the place of the stream, and settles the button that asked',
  async (_name, given, text, status) => {
    reply = given
    // their cards may take a while to load
    expect((await answer()).text()).toBe('')
    // A single entry means that the streamed one has gone and did not stay beside its replacement.
    const { list, btnStatus } = useMsgList()
    expect(list).toHaveLength(1)
    expect(JSON.stringify(list[0])).toContain(text)
    expect(btnStatus.asked?.status).toBe(status)
  },
)

// These replies stay in the card itself. The 504 is JSON too, yet must not pass for the service's
// own words, since the work may have been done. The model's error has a code and data but no
// `statusText`, so the general text shows. Half a text that ends in order counts as an answer.
it.each([
  [
    'a broken gateway',
    { status: 502, type: 'text/html', body: '<h1>' },
    '对不起，请求出错啦，请您稍后重试！',
  ],
  [
    'an error of the model',
    { body: 'event: error\ndata: "[1302][model:[busy]]"\n\n' },
    '抱歉，生成时发生错误',
  ],
  [
    'somebody on the way who has not waited for it',
    { status: 504, type: 'application/json', body: '{"msg":"timeout"}' },
    '您的请求可能已经执行',
  ],
  ['an end without a last frame', { body: frames({ result: '一半' }) }, '一半'],
  ['silence', { body: '' }, '抱歉，生成时发生错误'],
])('ends after %s, so that one can go on asking', async (_name, given, text) => {
  reply = given
  const card = await answer()
  expect(card.text()).toContain(text)
  // `addISay` refuses while an answer is on its way, so `true` shows that nothing is left hanging.
  expect(useMsgList().addISay({ msg: '再来' })).toBe(true)
})

it.each([
  ['half an answer', undefined, true],
  ['a whole one', 'stop', false],
])('says after %s that the line was lost, or not', async (_name, finishReason, isTold) => {
  // `start` runs inside the constructor, so `line` is set before anything uses it.
  let line!: ReadableStreamDefaultController<Uint8Array>
  const body = new ReadableStream<Uint8Array>({ start: controller => void (line = controller) })
  const headers = { 'Content-Type': 'text/event-stream' }
  vi.spyOn(globalThis, 'fetch').mockResolvedValue(new Response(body, { headers }))
  const props = { id: 'a', data: { question: '请假', param: {} } }
  const card = mount(StreamText, { props, global: surroundings.global })
  await flushPromises()
  line.enqueue(new TextEncoder().encode(frames({ result: '已提交', finishReason })))
  await flushPromises()
  // An error throws away pieces still queued in the stream, so the frame must have been read by
  // now. After `stop` the phase is no longer "sending", and `fail` ignores the break.
  line.error(new Error('reset'))
  await flushPromises()
  expect(card.text()).toContain('已提交')
  expect(card.text().includes('连接已中断')).toBe(isTold)
})

it('sends a question to whom it was asked of, though the user has turned to somebody else', async () => {
  const robot = (aiRobotId: string, ytenantId = 'own') => ({ aiRobotId, name: aiRobotId, ytenantId })
  const messages = useMsgList()
  // The user's tenant differs from the writer's, `partner`, which is what makes `findHome` ask at
  // all.
  initParam.tenantid = 'own'
  useRobots().setRobot(robot('writer', 'partner'))
  messages.addISay({ msg: '你好' })
  const [{ id, data }] = messages.list as [AnswerItem]
  chooseRobot(robot('translator'))
  tellHome = () => `${jxEnv.host}/partner`
  // Waits for the tenant's home, so that `homeOf` already knows it when the card below sends its
  // request.
  await sendQuestion(id, { msg: '你好' }, data.to as Addressee)

  reply = { body: frames({ result: '好', finishReason: 'stop', chatId: 'c7' }) }
  const { data: answer } = messages.list[1]!
  mount(StreamText, { props: { id: messages.list[1]!.id, data: answer }, global: surroundings.global })
  await vi.waitFor(() => expect(messages.isBusy).toBe(false))
  expect(asked).toMatchObject({ digitalCode: 'writer', tenantid: 'partner', chatId: '1' })
  expect(address).toBe('/partner/ombra-aip-vpa/apiregister/apppro/v2/robot/chat?tmptg=group')
  // the other one knows nothing of that talk
  expect(__shared.chatId).toBe('1')
})

it('lets one go on after a question that only the client of a phone could answer', async () => {
  const messages = useMsgList()
  messages.addISay({ msg: '填单' })
  // Without a mobile client `raise` adds an error entry, and no request goes out.
  await sendQuestion(messages.list[0]!.id, { msg: '填单', sendEvent: { name: 'form' } })
  expect(messages.isBusy).toBe(false)
  expect(JSON.stringify(messages.list[1])).toContain('我还没有学会这项技能')
})

it('hears the language service, whatever kind of answer it calls its own', async () => {
  reply = { type: 'text/plain', body: frames({ result: '1. 好' }) }
  const onMsg = vi.fn()
  const onError = vi.fn()
  // Resolves through `onEnd`, so a stream that is refused or does not end would fail by timeout.
  await new Promise<void>(onEnd => void streamPromptTemplate({ prompt: '问', onMsg, onError, onEnd }))
  expect(onMsg).toHaveBeenCalledWith({ result: '1. 好', finish: undefined, isFirst: true })
  expect(onError).not.toHaveBeenCalled()
})

const nothing = () => {}
/**
 * Handlers that `openStream` requires but these tests don't look at. `onLost` is given by each
 * test, as its result decides on a repeat.
 */
const told = { onStart: nothing, onEvent: nothing, onRefused: nothing, onEnd: nothing }

it('takes an answer for lost when nothing more comes, and asks again where that was wanted', () => {
  const clock = new FakeClock()
  const fetching = vi.spyOn(globalThis, 'fetch').mockReturnValue(new Promise(() => {}))
  const onLost = vi.fn(() => 1000)
  const stream = openStream({ url: '/', headers: {}, body: '', onlyReads: true, clock, ...told, onLost })
  // The limit for reading is 120 s. At 119 s nothing has happened; by 121 s the loss at 120 s has
  // been told and the repeat, 1000 ms later, has gone out: one loss, two requests.
  clock.advance(119_000)
  expect(onLost).not.toHaveBeenCalled()
  clock.advance(2000)
  expect([onLost.mock.calls.length, fetching.mock.calls.length]).toEqual([1, 2])
  // Must cancel the silence timer of the second request too, or the next 200 s would report
  // another loss.
  stream.abort()
  clock.advance(200_000)
  expect(onLost).toHaveBeenCalledOnce()
})

it('waits for who is at work as long as a sign of him comes, and asks him once, whether anybody looks or not', async () => {
  const clock = new FakeClock()
  let line!: ReadableStreamDefaultController<Uint8Array>
  const body = new ReadableStream<Uint8Array>({ start: controller => void (line = controller) })
  const headers = { 'Content-Type': 'text/event-stream' }
  const fetching = vi.spyOn(globalThis, 'fetch').mockResolvedValue(new Response(body, { headers }))
  const onLost = vi.fn()
  const hidden = vi.spyOn(document, 'hidden', 'get')
  openStream({ url: '/', headers: {}, body: '', clock, ...told, onLost })
  // Three rounds of 500 s exceed the 600 s allowed for work, but each ping starts the count again.
  // It is a comment and no event, so it has to be noticed in the raw bytes. The flush lets it
  // arrive before the clock moves on.
  for (const isHidden of [true, false, true]) {
    hidden.mockReturnValue(isHidden)
    document.dispatchEvent(new Event('visibilitychange'))
    clock.advance(500_000)
    line.enqueue(new TextEncoder().encode(': ping\n\n'))
    await flushPromises()
  }
  expect([fetching.mock.calls.length, onLost.mock.calls.length]).toEqual([1, 0])
  clock.advance(600_000)
  // `onLost` returns nothing here, so the loss brings no second request.
  expect([fetching.mock.calls.length, onLost.mock.calls.length]).toEqual([1, 1])
})

it('gives the language service up after half a minute, also when the clock is set back meanwhile', async () => {
  const clock = new FakeClock()
  const fetching = vi.spyOn(globalThis, 'fetch').mockRejectedValue(new Error('offline'))
  const onError = vi.fn()
  streamPromptTemplate({ prompt: '问', clock, onMsg() {}, onError })
  // Goes second by second, because each rejection must be handled before the timer for the next
  // try exists. One big step would miss the repeats.
  const pass = async (seconds: number) => {
    for (let second = 0; second < seconds; second++) {
      await flushPromises()
      clock.advance(1000)
    }
  }
  await pass(5)
  // From here the time reads 0, though timers go on. Patience measured by comparing times would
  // last too long; after 25 s there must be no error yet, and after 65 s exactly one.
  vi.spyOn(clock, 'now').mockReturnValue(0)
  await pass(20)
  expect(onError).not.toHaveBeenCalled()
  await pass(40)
  expect(onError).toHaveBeenCalledOnce()
  expect(fetching.mock.calls.length).toBeLessThan(35)
})
