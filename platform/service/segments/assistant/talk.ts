/*
 * Plays the assistant that members talk to: a question comes in, and a card, a text streamed in
 * small pieces or, for one set question, a plain JSON reply goes out. The chat handler settles the
 * conversation and what the words stand for, then looks for a card and otherwise writes an answer.
 * Rows of the last card stay in memory by conversation, so that a later message can pick one by
 * its place. Further routes describe the assistant, list greetings and help, and store feedback.
 */
import { randomUUID } from 'node:crypto'
import { type Assistant, answerAs, greetingOf, suggestionsAfter } from '../../answers/assistants'
import { questionOf } from '../../answers/questionOf'
import { robotPool, talkingRobots } from '../../company/robots'
import { type Call, isFields } from '../../http/call'
import { StreamedReply, json } from '../../http/reply'
import type { Routes } from '../../http/routes'
import { type Translate, translatorFor } from '../../pages/language'
import { simplified } from '../../pages/texts/index'
import { cardFor, rowsOf } from './cards'

/** Milliseconds between two pieces of an answer. */
const pause = 30

const event = (record: object) => `data: ${JSON.stringify(record)}\n\n`

/**
 * Both the lookup by code and the list of greetings draw on this selection, so a robot of another
 * type is neither greeted for nor answered as.
 */
const talking = [...robotPool, ...talkingRobots].filter(({ robotType }) => robotType === 3)

/**
 * Replaces the two signs with numeric character references, so that words of an answer are not
 * read as markup.
 */
const plain = (text: string) => text.replace(/[<&]/g, sign => `&#${sign.charCodeAt(0)};`)

/** What the rows of the last card stand for, by the conversation: whoever presses one says its place. */
const choices = new Map<string, string[]>()

/**
 * 第2个 takes the row at index 1. Other words make the index NaN, and 第0个 or a place past the end
 * finds no row; the message itself, simplified, is then the question.
 */
const questionIn = (said: string, chatId: string) =>
  choices.get(chatId)?.[Number(/^第(\d+)个$/.exec(said)?.[1]) - 1] ?? simplified(said)

/**
 * Sends up to six UTF-16 units at a time. An empty text has no pieces, so the closing event alone
 * goes out, which is how a card travels. Its fields come from last, spread at the end so that they
 * win over the defaults.
 */
async function* say(text: string, last: object) {
  for (const result of text.match(/[^]{1,6}/g) ?? []) {
    yield event({ result })
    await new Promise(done => setTimeout(done, pause))
  }
  yield event({ result: '', finishReason: 'stop', ...last })
}

/**
 * An unknown or empty code falls back to the general assistant. That constant is declared further
 * down, which works because this runs on requests and not while the module loads.
 */
const assistantFor = (code: string): Assistant => {
  const robot = talking.find(({ robotId }) => robotId === code)
  return robot ? { name: robot.name, description: robot.robotExplain } : assistant
}

/** A robot answers: with text in pieces, with cards in one piece, or without a stream. */
function chat(call: Call) {
  // The id '1' asks for a new conversation; the caller learns the fresh id from the context in the
  // reply.
  const chatId = call.text('chatId') === '1' ? randomUUID() : call.text('chatId')
  const question = questionIn(call.text('msg'), chatId)
  const context = { feedback: true, contextid: randomUUID(), chatId }
  if (question === '直接回答') {
    const responses = [{ data: { modelID: 1, text: '好的，这次不逐字回答。' } }]
    return json({ code: '200', data: { responses, ...context } })
  }
  const card = cardFor(call, question)
  // Has to follow questionIn, which still needs the rows of the card before. An answer without a
  // card leaves them, so places keep meaning the last card shown.
  if (card) choices.set(chatId, rowsOf(card))
  const robot = assistantFor(call.text('digitalCode'))
  const t = translatorFor(call)
  const parts = card
    ? say('', { responses: [card], ...context })
    : say(plain(answerAs(robot, questionOf(call, question))), {
        ...context,
        similarQuestions: suggestionsAfter(robot, question).map(example => t(example)),
      })
  return new StreamedReply(parts, { 'Content-Type': 'text/event-stream' })
}

/**
 * Built once on loading, without a translator, so these are the same for every caller.
 */
const greetings = talking.map(({ robotId, name, robotExplain: description }) => ({
  digitalCode: robotId,
  greetingMsg: greetingOf({ name, description }),
}))

/**
 * Ids and orders count from 1, and the first question alone is marked as top.
 */
const welcomeIn = (t: Translate) =>
  ['今天有哪些会议？', '我有哪些待办？', '项目进展怎么样？'].map((source, index) => ({
    id: String(index + 1),
    content: t(source),
    name: t(source),
    orders: index + 1,
    isTop: index === 0,
  }))

const topics: [picture: string, name: string, text: string, questions: string[]][] = [
  ['img/schedule.png', '日程', '今天和明天的安排', ['今天有哪些会议？', '明天有什么安排？']],
  ['img/searchPerson.png', '查找同事', '电话、邮箱和部门', ['查一下李四的电话', '产品研发部有哪些人？']],
  ['img/signIn.png', '考勤休假', '打卡和请假', ['在哪里打卡？', '我还有几天年假？', '怎么请年假？']],
  ['img/meeting.png', '会议室', '有哪些，怎么预订', ['帮我约一个会议室']],
  ['icons/books.svg', '文档和单据', '在文库和审批中找答案', ['出差的住宿标准是多少？', '我的报销批了吗？']],
]

/**
 * Each topic has a single child holding its text and questions: topic 1 has the child 1-1.
 */
const helpFor = (url: string, t: Translate) =>
  topics.map(([picture, name, text, questions], index) => ({
    id: String(index + 1),
    icon: `${url}/static/${picture}`,
    content: t(name),
    children: [
      { id: `${index + 1}-1`, content: t(text), description: questions.map(question => t(question)) },
    ],
  }))

const assistant = {
  id: 'SystemRobot',
  digitalCode: 'digital-SystemRobot',
  name: 'Nimbo',
  description: '查日程、找同事、看待办，也在文库和单据里找答案',
  greetingMsg: '我是Nimbo，您的工作助手',
}

/**
 * The translated texts must come after the spread, or the untranslated ones would replace them.
 */
const describe = (call: Call) => {
  const t = translatorFor(call)
  return {
    ...assistant,
    description: t(assistant.description),
    greetingMsg: t(assistant.greetingMsg),
    welcomeEnabled: 1,
    welcomeTitle: t('您可以这样问我'),
    welcome: welcomeIn(t),
  }
}

const registry = '/apiregister'

/** What the assistant's pages ask. Their token stands beside the request. */
export const talkRoutes: Routes = {
  [`POST ${registry}/apppro/:version/robot/chat`]: chat,
  [`POST ${registry}/apppro/:version/robot/forget`]: () => ({ code: '200' }),
  // Content that is not a set of fields is still recorded, as an empty entry.
  [`POST ${registry}/apppro/:version/robot/feedback`]: call => {
    call.backend.records.add(call.member, 'robotFeedback', isFields(call.content) ? call.content : {})
    return { code: '200' }
  },
  [`POST ${registry}/apppro/:version/listAllWelcomeAndHelp`]: call => {
    const t = translatorFor(call)
    return { code: '200', data: { welcome: welcomeIn(t), helpItem: helpFor(call.backend.url, t) } }
  },
  [`GET ${registry}/digital/getByPublish`]: call => ({
    data: [{ name: translatorFor(call)('办公'), robotList: [describe(call)] }],
  }),
  [`POST ${registry}/digital/getDigitalById`]: call => ({ data: describe(call) }),
  [`POST ${registry}/webrobot/gateway/digital/listAll`]: () => ({ status: '1', data: { data: greetings } }),
}
