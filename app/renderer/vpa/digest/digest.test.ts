import { flushPromises, mount } from '@vue/test-utils'
import type { Component } from 'vue'
import { beforeEach, expect, it, vi } from 'vitest'
import { SCENE_PC_DIGEST_AI, SCENE_PC_DIGEST_AI_BATCH } from '#common/assistantPage'
import type { DigestMessage } from '#common/hostedPages'
import AICard from '../cards/AICard/index.vue'
import GuessUserAsk from '../cards/GuessUserAsk.vue'
import MultiAICard from '../cards/MultiAICard/index.vue'
import { endRow, pageOf, reloadRow, schedule, stopAll } from '../cards/MultiAICard/rows'
import SessionScope from '../cards/SessionScope/index.vue'
import SelectMsgScope from '../cards/SessionScope/SelectMsgScope.vue'
import { failureText, type streamPromptTemplate } from '../chat/streams'
import { enterEnvironment } from '../environment'
import DigestHeader from '../screens/DigestHeader.vue'
import { saveDigestData } from '../facade/digestCache'
import { useDigest } from '../screens/useDigest'
import { useMsgList } from '../store/messages'
import { cardSurroundings } from '../testing/fakeVpa'
import { askPanel } from './askPanel'
import { encodeDigestMembers, memberCode } from './codeMembers'
import { buildDigestPrompt } from './prompt'
import { readAnswer } from './readAnswer'
import { useSummary } from './useSummary'

beforeEach(() => enterEnvironment({ language: 'zh_CN' }))

const message = (content: string, senderId = '11'): DigestMessage => ({
  msgId: content,
  contentType: 2,
  type: 'chat',
  dateline: 0,
  msgVersion: 0,
  content,
  senderId,
})

it('puts letters in the place of members, also of those nobody named', () => {
  expect([0, 25, 26, 51, 52, 701, 702].map(memberCode)).toEqual(['A', 'Z', 'AA', 'AZ', 'BA', 'ZZ', 'AAA'])
  const rosters = { x9: { name: '王五' }, 11: { name: '李四' } }
  const messages = [message('请@王五 看看，@李四'), message('好', '77856')]
  const coded = encodeDigestMembers({ rosters, messages }, 't')
  expect(coded.messages?.map(({ senderId, content }) => [senderId, content])).toEqual([
    ['A', '请 @#B 看看，@李四'],
    ['C', '好'],
  ])
  expect(coded.rosters.C).toEqual({ name: '用户56', photo: '', id: '77856' })
})

it('asks with the newest messages that fit, and not at all with too few words', () => {
  expect(buildDigestPrompt([], '')).toBe('none')
  expect(buildDigestPrompt([message(` ${'a'.repeat(99)} `)], '')).toBe('tooLittle')
  expect(buildDigestPrompt([message('a'.repeat(100))], 'x\n')).toEqual({
    prompt: `x\n\n"""\n[\n{"role":"#11","content":"${'a'.repeat(100)}"}\n]\n"""`,
    isCut: false,
  })
  const many = Array.from({ length: 40 }, (_, index) => message(`${index}\n`.padEnd(1500, 'b')))
  const asked = buildDigestPrompt(many, '')
  const lines = typeof asked === 'object' ? asked.prompt.match(/"content":"\d+ b{996,997}\.\.\."/g) : []
  expect(asked).toMatchObject({ isCut: true })
  expect(lines?.[0]).toContain('"19 ')
  expect(lines).toHaveLength(21)
})

const rosters = { A: { name: '李四', id: '1' }, AB: { name: '王五', id: '2' } }
const read = (answer: string, isWhole = true) =>
  readAnswer(answer, rosters, isWhole)
    .map(part => ('text' in part ? part.text : 'member' in part ? `[${part.member.name}]` : '|'))
    .join('')

it.each([
  ['1. #A和#AB讨论了报价', '1. [李四]和[王五]讨论了报价'],
  ['#A 说API要改，#API也是', '[李四] 说API要改，[李四]PI也是'],
  ['#Z说 <b>', '#Z说 <b>'],
  ['一\r\n二🍉三\n🤖总结', '一|二|三|总结'],
])('reads %j', (answer, shown) => {
  expect(read(answer)).toBe(shown)
})

it('waits for the rest of a name that the stream has cut, and for nothing else', () => {
  expect([read('1. #', false), read('1. #A', false), read('1. #A和', false), read('1. #A')]).toEqual([
    '1. ',
    '1. ',
    '1. [李四]和',
    '1. [李四]',
  ])
})

it('takes an answer without a word for a failure', () => {
  const told: string[] = []
  let frames: Parameters<typeof streamPromptTemplate>[0]
  mount({
    setup() {
      const { write } = useSummary({
        rosters: () => ({}),
        onEnd: () => told.push('end'),
        onError: text => told.push(text),
        stream: options => {
          frames = options
          return { abort() {} }
        },
      })
      write('问')
      frames.onEnd?.()
      write('问')
      frames.onMsg({ result: '1. 好', finish: '', isFirst: true })
      frames.onEnd?.()
      return () => ''
    },
  })
  expect(told).toEqual([failureText, 'end'])
})

it('says nothing in Chinese to readers of English', () => {
  enterEnvironment({ language: 'en_US' })
  const group = { messages: [message('short')] }
  const msgData = {
    type: `${SCENE_PC_DIGEST_AI}/today`,
    rosters: {},
    messages: [],
    groupMessages: { g1: group },
    msgGroupInfo: { name: 'Work', chatList: [{ businessId: 'g1', businessName: 'Team' }] },
  }
  const { global } = cardSurroundings()
  const cards = [DigestHeader, GuessUserAsk, AICard, MultiAICard, SessionScope, SelectMsgScope]
  for (const card of cards as Component[]) {
    const shown = mount(card, { props: { id: 'a', data: {}, record: { msgData, type: 'unread' } }, global })
    expect(shown.html()).not.toMatch(/\p{Script=Han}/u)
    shown.unmount()
  }
})

it.each([
  ['AICard', AICard, { messages: [] }],
  ['SelectMsgScope', SelectMsgScope, { groupMessages: {} }],
  ['MultiAICard', MultiAICard, { groupMessages: {} }],
] as const)(
  'says that reading failed, never that there are no messages, and tries again: %s',
  async (...given) => {
    vi.useFakeTimers()
    enterEnvironment({ language: 'zh_CN', scene: SCENE_PC_DIGEST_AI })
    const [, card, messages] = given
    const type = `${SCENE_PC_DIGEST_AI}/today`
    const record = { type, msgData: { type, rosters: {}, failed: ['g1'], ...messages } }
    const { global } = cardSurroundings()
    const shown = mount(card as Component, { props: { id: 'a', data: {}, record }, global })
    await vi.advanceTimersByTimeAsync(2000)
    expect(shown.text()).toContain('读取失败')
    expect(shown.text()).not.toMatch(/没有|暂无/)

    const post = vi.spyOn(window, 'postMessage').mockReturnValue()
    const retry = shown.findAll('button').find(button => button.text() === '重试')
    await retry?.trigger('click')
    await vi.advanceTimersByTimeAsync(500)
    expect(post).toHaveBeenCalledWith({ type }, '*')
    vi.useRealTimers()
  },
)

/** The page of the scene, and what the panel around it says. */
async function openDigest(scene: string) {
  enterEnvironment({ language: 'zh_CN', scene, id: 'work', vltAccessToken: 'token' })
  const { global } = cardSurroundings()
  const page = mount({ setup: () => (useDigest(), () => '') }, { global })
  const messages = useMsgList()
  await vi.waitUntil(() => messages.list.length)
  const shown = () => messages.list.map(({ data }) => data.modelID)
  async function say(verb: string, data: object = {}) {
    dispatchEvent(new MessageEvent('message', { data: { type: `${scene}/${verb}`, data } }))
    await flushPromises()
    return shown()
  }
  return { page, messages, shown, say }
}
const isWaiting = 'AICard/LoadingDigest'

it('leaves to the panel what is for it, and sums up what comes from there', async () => {
  const { page, say } = await openDigest(SCENE_PC_DIGEST_AI)
  expect(await say('showMember', { id: '2001' })).toEqual([isWaiting])
  expect(await say('today')).toEqual(['AICard/ISay', 0])
  page.unmount()
})

it('shows at once what was asked, refuses a second wish aloud, and says when nothing comes', async () => {
  const post = vi.spyOn(window, 'postMessage').mockReturnValue().mockClear()
  const { page, messages, shown, say } = await openDigest(SCENE_PC_DIGEST_AI_BATCH)
  await say('unread', { isFirstEnter: true })
  expect(shown()).toEqual(['GuessUserAsk', 'AICard/ISay'])
  vi.useFakeTimers()
  askPanel('today')
  expect(shown().slice(2)).toEqual(['AICard/ISay', isWaiting])
  askPanel('unread')
  expect(document.body.textContent).toContain('请稍等，正在思考中...')
  const asked = { id: 'work', ignore: true, isAll: true }
  expect(post.mock.calls).toEqual([[{ type: `${SCENE_PC_DIGEST_AI_BATCH}/today`, data: asked }, '*']])

  vi.advanceTimersByTime(60_000)
  expect(JSON.stringify(messages.list.at(-1))).toContain(failureText)
  vi.useRealTimers()
  expect((await say('today')).slice(2)).toEqual(['AICard/ISay'])
  page.unmount()
})

it('keeps the summaries of a busy day apart from the little that all pages can store together', async () => {
  localStorage.clear()
  const first = await openDigest(SCENE_PC_DIGEST_AI_BATCH)
  const groupMessages = { g1: { messages: [message('早'.repeat(9000))] } }
  await first.say('unread', { groupMessages })
  first.messages.addMsg({ id: 'card', data: { modelID: 'MultiAICard', msgData: { groupMessages } } })
  await saveDigestData()
  first.page.unmount()

  const again = await openDigest(SCENE_PC_DIGEST_AI_BATCH)
  expect(again.shown()).toEqual(['GuessUserAsk', 'AICard/ISay', 'MultiAICard'])
  expect(again.messages.list.at(-1)!.data.msgData).toEqual({ groupMessages })
  expect(JSON.stringify({ ...localStorage }).length).toBeLessThan(1000)
  again.page.unmount()
})

it('runs one row after another', () => {
  const rows = schedule(['waiting', 'waiting', 'waiting'])
  expect(rows).toEqual(['generating', 'waiting', 'waiting'])
  const second = endRow(rows, 0, 'error')
  expect(second).toEqual(['error', 'generating', 'waiting'])
  expect(reloadRow(second, 0)).toEqual(['waiting', 'generating', 'waiting'])
  expect(endRow(reloadRow(second, 0), 1, 'generated')).toEqual(['waiting', 'generated', 'generating'])
  expect(stopAll(second)).toEqual(['error', 'stop', 'stop'])
  expect([0, 4, 5].map(pageOf)).toEqual([1, 1, 2])
})
