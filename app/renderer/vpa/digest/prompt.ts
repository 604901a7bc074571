import type { DigestMessage } from '#common/hostedPages'
import { textOf } from '#common/json'
import { digestText } from './digestText'

/** In characters. */
const [leastTotal, mostOfMessage] = [100, 1000]
export const mostTotal = 30_000

export interface DigestPrompt {
  prompt: string
  /** Older messages did not fit. */
  isCut: boolean
}

const quotes = '"""'
const sizeOf = ({ content }: DigestMessage) => textOf(content).trim().length

/** The newest messages, up to the one that crosses the limit. */
function newest(messages: readonly DigestMessage[]) {
  let total = 0
  const beyond = messages.findLastIndex(message => (total += sizeOf(message)) > mostTotal)
  return messages.slice(Math.max(beyond, 0))
}

function lineOf({ senderId, content: given }: DigestMessage) {
  const content = textOf(given).replace(/[\r\n]+/g, ' ')
  const cut = content.length > mostOfMessage ? `${content.slice(0, mostOfMessage)}...` : content
  return JSON.stringify({ role: `#${senderId}`, content: cut })
}

/** What the language model is asked. Too little text is worth no summary. */
export function buildDigestPrompt(
  messages: readonly DigestMessage[],
  instruction: string,
): DigestPrompt | 'none' | 'tooLittle' {
  if (!messages.length) return 'none'
  const total = messages.reduce((sum, message) => sum + sizeOf(message), 0)
  if (total < leastTotal) return 'tooLittle'
  const lines = newest(messages).map(lineOf).join(',\n')
  return { prompt: `${instruction}\n${quotes}\n[\n${lines}\n]\n${quotes}`, isCut: total > mostTotal }
}

/** The instructions differ in how the model is spoken to, and in whether it sums up at the end. */
const rules = (opening: string, ofRole: string, limit: string, example: string) =>
  `${opening}
- 按照聊天讨论的topic进行摘要，围绕每个topic的发言和观点汇总成1条摘要，要求简洁，以数字开头；
${limit}
- 给出发言人的ID（role中的${ofRole}），和聊天中@表示提及的人物关系；
- 不要返回 markdown格式；
示例如下：
${quotes}
1. #X在聊天中...
2. #Y和#W...
3. #Z...
${example}${quotes}
请按规则和示例对以下聊天记录进行摘要：
`

export const chatInstruction = rules(
  '你是一个聊天会话摘要机器人，你被嵌入在协同办公的SaaS产品中，你的任务是对聊天消息进行摘要，要求：',
  '#X',
  '- topic不允许内容重复，按发言顺序，保留重要的topic，不超过5条，最后简要一句话总结或补充；',
  '🤖总结：聊天中主要...\n',
)

export const rowInstruction = rules(
  '你的任务是对聊天消息进行摘要，要求：',
  '字符',
  '- topic不能有内容重复，按照发言顺序，保留重要的topic，不超过5条；',
  '',
)

/** Why there is no summary. */
export const refusals = {
  none: (type: string) =>
    digestText(isToday(type) ? '暂无今日消息，Nimbo无法为您生成摘要' : '暂无未读消息，Nimbo无法为您生成摘要'),
  tooLittle: () => digestText('消息数字小于 100 字无法生成摘要'),
}
export const isToday = (type: string) => type.includes('today')
