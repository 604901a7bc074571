import { randomUUID } from 'node:crypto'
import type { Assistant } from '../answers/assistants'
import { isFields } from '../http/call'
import { Refusal, StreamedReply } from '../http/reply'
import type { Chat, StoredMessage } from './chats'
import type { GroupRobots } from './groupRobots'
import type { Messenger } from './messenger'

/** An answer that the robot is working on. Whoever asked reads it as it comes; the others get it whole. */
interface Answer {
  chat: Chat
  messageId: string
  titleZone: object
  member: number
  text: string
  /** Milliseconds between two pieces. */
  pause: number
  isStopped: boolean
}

const steps = [
  { stepName: '查找相关资料', result: '' },
  { stepName: '整理回答', result: '在公司的记录里核对，只说找得到的内容。' },
]

const permissions = { isAllowForward: true, isAllowCopy: true, isAllowReply: true, isAllowLaterDeal: true }

const cardBody = (card: object) =>
  JSON.stringify({
    content: '[AI 回答]',
    extend: JSON.stringify({ extend_type: 'universalMessage', customData: { ...permissions, ...card } }),
    supply: { version: 2 },
  })

/** Without the mention of the robot. */
const askedIn = (content: unknown, name: string) => String(content).replaceAll(`@${name}`, '').trim()

/** Markdown runs lines together, but for code and where two spaces end them. */
const withLines = (text: string) => (text.includes('```') ? text : text.replace(/(?<!\n)\n(?!\n)/g, '  \n'))

/** Whoever asks for it gets the answer slowly, with time to stop it. */
const pauseFor = (question: unknown) => (String(question).includes('慢慢说') ? 400 : 60)

const event = (record: object) => `data: ${JSON.stringify(record)}\n\n`

/** What the stream of an answer says: the steps, the text in pieces, the end. */
function* events(text: string): Generator<string> {
  const think = (response: object) =>
    event({ displayLocation: 'thoughtChain', thoughtChainResponses: [response] })
  for (const [index, { stepName, result }] of steps.entries()) {
    yield think({ index, type: 'start', stepName })
    for (const piece of result.match(/.{1,6}/g) ?? []) {
      yield think({ index, type: 'thinking', stepName, result: piece })
    }
    yield think({ index, type: 'end', stepName, endState: 'success' })
  }
  for (const piece of text.match(/[^]{1,8}/g) ?? []) yield event({ result: piece })
  yield event({ finishReason: 'stop' })
}

/** The robots of the company's groups. Each answers whoever mentions it, word by word. */
export class RobotAnswers {
  private readonly answers = new Map<string, Answer>()

  constructor(
    private readonly messenger: Messenger,
    private readonly robots: GroupRobots,
    private readonly url: string,
    private readonly answerOf: (robot: Assistant, member: number, asked: string, group: string) => string,
  ) {
    messenger.onGroupMessage.push((chat, message) => this.hear(chat, message))
  }

  private hear(chat: Chat, { id, sender, version, content }: StoredMessage) {
    const body: unknown = content.startsWith('{') ? JSON.parse(content) : undefined
    const question = isFields(body) ? body : {}
    const asked = isFields(question.robotBusiness) ? question.robotBusiness : {}
    const robot = this.robots.find(chat.peer, asked.atRobotId)
    if (!robot?.replyFlag || !robot.enableFlag) return

    const answerId = randomUUID()
    const reply = {
      replyUser: sender,
      replyText: question.content,
      replyMessageId: id,
      replyMessageVersion: version,
    }
    const titleZone = { type: 2, reply }
    const data = {
      url: `${this.url}/ombra-aip-vpa/stream/${answerId}`,
      ownerUserId: `u${sender}`,
      deviceType: asked.deviceType,
      closeChatId: answerId,
    }
    const messageId = randomUUID()
    const pause = pauseFor(question.content)
    this.answers.set(answerId, {
      chat,
      messageId,
      titleZone,
      member: Number(sender),
      text: withLines(
        this.answerOf(
          { name: robot.name, description: robot.robotExplain },
          Number(sender),
          askedIn(question.content, robot.name),
          chat.peer,
        ),
      ),
      pause,
      isStopped: false,
    })
    this.messenger.post({
      id: messageId,
      from: robot.robotUserId,
      to: chat.peer,
      type: 'groupchat',
      contentType: 18,
      content: cardBody({ titleZone, contentZone: [{ type: 'streamingView', data }] }),
    })
  }

  private find(id: string, member: number): Answer {
    const answer = this.answers.get(id)
    if (answer?.member !== member) throw new Refusal(404, '会话不存在', undefined, 404)
    return answer
  }

  /** The answer as it grows. Whoever hangs up can ask for it again. */
  stream(id: string, member: number): StreamedReply {
    return new StreamedReply(this.say(id, this.find(id, member)), { 'Content-Type': 'text/event-stream' })
  }

  private async *say(id: string, answer: Answer): AsyncGenerator<string> {
    let said = ''
    for (const part of events(answer.text)) {
      if (answer.isStopped) break
      yield part
      said += (JSON.parse(part.slice('data: '.length)) as { result?: string }).result ?? ''
      await new Promise(done => setTimeout(done, answer.pause))
    }
    this.finish(id, said)
  }

  stop(id: string, member: number): void {
    this.find(id, member).isStopped = true
  }

  /** The service ends: what is still being said comes to nothing. */
  drop = (): void => this.answers.clear()

  /** The card comes again, with the whole answer in place of the stream. */
  private finish(id: string, said: string) {
    const answer = this.answers.get(id)
    if (!answer) return
    this.answers.delete(id)
    const { chat, messageId, titleZone, member } = answer
    const ownerUserId = `u${member}`
    const response = steps.map((step, index) => ({ ...step, index, type: 'thinking', endState: 'success' }))
    const feedback = ['LLMAnswerLike', 'LLMAnswerDislike'].map(type => ({ type, data: { enable: true } }))
    const card = {
      titleZone,
      contentZone: [
        { type: 'markdownView', data: { text: said || '已停止生成' } },
        { type: 'LLMAnswerView', authUsers: [ownerUserId], contextId: id, LLMData: feedback },
      ],
      thoughtChain: { ownerUserId, response },
    }
    this.messenger.change(chat, messageId, cardBody(card))
  }
}
