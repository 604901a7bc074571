import { randomUUID } from 'node:crypto'
import { knownAnswer } from '../../company/knowledge'
import { robotPool, talkingRobots } from '../../company/robots'
import { type Call, isFields } from '../../http/call'
import { StreamedReply, json } from '../../http/reply'
import type { Routes } from '../../http/routes'
import { cardFor } from './cards'

/** Milliseconds between two pieces of an answer. */
const pause = 30

const event = (record: object) => `data: ${JSON.stringify(record)}\n\n`

const talking = [...robotPool, ...talkingRobots].filter(({ robotType }) => robotType === 3)

const similarQuestions = ['换一种说法', '列出三个要点', '翻译成英文']

const plain = (text: string) => text.replace(/[<&]/g, sign => `&#${sign.charCodeAt(0)};`)

/** What a robot says to whatever it has no card for: what the company knows, else three points. */
function answerTo({ backend, member }: Call, question: string): string {
  const known = knownAnswer(backend, member, question)
  if (known) return plain(known)
  if (question === '翻译成英文')
    return '1. Set the goal and the date\n2. Name an owner\n3. Share the progress weekly'
  const line = question.replace(/\s+/g, ' ').trim()
  const topic = line.length > 30 ? `${line.slice(0, 30)}…` : line
  return `关于“${plain(topic)}”，我先给出三点：\n1. 明确目标和时间\n2. 指定负责人\n3. 每周同步一次进展`
}

async function* say(text: string, last: object) {
  for (const result of text.match(/[^]{1,6}/g) ?? []) {
    yield event({ result })
    await new Promise(done => setTimeout(done, pause))
  }
  yield event({ result: '', finishReason: 'stop', ...last })
}

/** A robot answers: with text in pieces, with cards in one piece, or without a stream. */
function chat(call: Call) {
  const question = call.text('msg')
  const chatId = call.text('chatId') === '1' ? randomUUID() : call.text('chatId')
  const context = { feedback: true, contextid: randomUUID(), chatId }
  const card = cardFor(question, call.backend.url, call.text('customCollectData'))
  if (question === '直接回答') {
    const responses = [{ data: { modelID: 1, text: '好的，这次不逐字回答。' } }]
    return json({ code: '200', data: { responses, ...context } })
  }
  const robot = talking.find(({ robotId }) => robotId === call.text('digitalCode'))?.name ?? 'Nimbo'
  const parts = card
    ? say('', { responses: [card], ...context })
    : say(`${answerTo(call, question)}\n\n以上由${robot}整理，可以继续追问。`, {
        ...context,
        similarQuestions,
      })
  return new StreamedReply(parts, { 'Content-Type': 'text/event-stream' })
}

const greetings = talking.map(({ robotId, name }) => ({
  digitalCode: robotId,
  greetingMsg: `您好，我是${name}，有什么可以帮您？`,
}))

const welcome = ['今天有哪些会议？', '帮我总结一下项目进展', '查一下李四的电话'].map((content, index) => ({
  id: String(index + 1),
  content,
  name: content,
  orders: index + 1,
  isTop: index === 0,
}))

const helpItem = [
  ['schedule', '日程', '今天和明天的安排', ['今天有哪些会议？', '明天有什么安排？']],
  ['searchPerson', '查找同事', '电话、邮箱和部门', ['查一下李四的电话', '产品研发部有哪些人？']],
  ['signIn', '考勤休假', '打卡和请假', ['在哪里打卡？', '怎么请年假？']],
  ['meeting', '会议室', '有哪些，怎么预订', ['帮我约一个会议室']],
].map(([picture, content, text, description], index) => ({
  id: String(index + 1),
  icon: `/static/img/${picture}.png`,
  content,
  children: [{ id: `${index + 1}-1`, content: text, description }],
}))

const assistant = {
  id: 'SystemRobot',
  digitalCode: 'digital-SystemRobot',
  name: 'Nimbo',
  description: '公司的智能助手',
  greetingMsg: '我是Nimbo，可以查日程、找同事、写文档',
  welcomeEnabled: 1,
  welcomeTitle: '您可以这样问我',
  welcome,
}

const registry = '/apiregister'

/** What the assistant's pages ask. Their token stands beside the request. */
export const talkRoutes: Routes = {
  [`POST ${registry}/apppro/:version/robot/chat`]: chat,
  [`POST ${registry}/apppro/:version/robot/forget`]: () => ({ code: '200' }),
  [`POST ${registry}/apppro/:version/robot/feedback`]: call => {
    call.backend.records.add(call.member, 'robotFeedback', isFields(call.content) ? call.content : {})
    return { code: '200' }
  },
  [`POST ${registry}/apppro/:version/listAllWelcomeAndHelp`]: () => ({
    code: '200',
    data: { welcome, helpItem },
  }),
  [`GET ${registry}/digital/getByPublish`]: () => ({ data: [{ name: '办公', robotList: [assistant] }] }),
  [`POST ${registry}/digital/getDigitalById`]: () => ({ data: assistant }),
  [`POST ${registry}/webrobot/gateway/digital/listAll`]: () => ({ status: '1', data: { data: greetings } }),
}
