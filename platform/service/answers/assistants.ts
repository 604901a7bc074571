import { calendarSkills, freeRooms } from './calendar'
import { colleagueSkills } from './colleagues'
import { answerInEnglish, englishExamples, isEnglish } from './english'
import { latestNews, search, standing } from './findings'
import { lookUp } from './glossary'
import { builds, minutes, resending, whoIsOnDuty } from './groupRobots'
import { workSkills } from './ownWork'
import { asksForWay, claims, lodging, procedure } from './procedures'
import type { Question, Skill } from './question'
import { sortInterview, splitStory } from './requirements'
import { write } from './writing'

/** An assistant or a robot, as the company introduces it. */
export interface Assistant {
  name: string
  description: string
}

/** What all of them know: the member's day and work, his colleagues, and what the company has written down. */
const common: Skill[] = [
  ...colleagueSkills,
  ...workSkills,
  whoIsOnDuty,
  freeRooms,
  question => (asksForWay.test(question.text) ? procedure(question) : undefined),
  ...calendarSkills,
  standing,
  latestNews,
  search,
  // how to ask for leave says nothing of who is on leave
  question => (/谁|哪些|多少/.test(question.text) ? undefined : procedure(question)),
  question => (/写|起草/.test(question.text) ? write(question) : undefined),
]

interface Trade {
  /** What it is asked first; the others come after. */
  skills?: Skill[]
  /** It can answer these. */
  examples: [string, string]
}

const trades: Record<string, Trade> = {
  小星助理: { examples: ['怎么报销？', '我还有几天年假？'] },
  需求分析助手: {
    skills: [sortInterview, splitStory],
    examples: [
      '拆分用户故事：作为销售经理，我想导出客户名单，以便月底汇报',
      '整理访谈：客户每天导出两次报表。导出太慢。希望能定时发送',
    ],
  },
  差旅报销助手: { skills: [claims, lodging], examples: ['去上海出差的住宿标准是多少？', '我的报销批了吗？'] },
  资料整理机器人: { examples: ['客户沙龙在什么地方？', '公司有哪些培训？'] },
  小星: { skills: [resending], examples: ['弱网下为什么会重发？', '2.0 版本什么时候发布？'] },
  写作助手: { skills: [write], examples: ['写一个周六停电的通知', '写一份工作周报'] },
  术语助手: { skills: [lookUp], examples: ['灰度发布', '会议纪要用英文怎么说？'] },
  会议纪要: {
    skills: [minutes],
    examples: ['整理纪要：张三周五前写完发布说明；大家喜欢新版列表；赵六负责回归测试', '今天有哪些会议？'],
  },
  构建播报: { skills: [builds], examples: ['最近一次构建成功了吗？', '预发环境是哪个版本？'] },
  值班提醒: { skills: [whoIsOnDuty], examples: ['今天谁值班？', '本周值班表'] },
}
const anybody: Trade = { examples: ['今天有哪些会议？', '我有哪些待办？'] }

const tradeOf = (name: string) => (Object.hasOwn(trades, name) ? trades[name]! : anybody)

export const examplesOf = ({ name }: Assistant): string[] => tradeOf(name).examples

/** What can be asked next, in the language of the last question. */
export const suggestionsAfter = (assistant: Assistant, question: string): string[] =>
  (isEnglish(question) ? englishExamples : examplesOf(assistant)).filter(example => example !== question)

export const greetingOf = ({ name, description }: Assistant) =>
  `您好，我是${name}。${description}，直接问我就好。`

const introduction = (assistant: Assistant) =>
  `我是${assistant.name}：${assistant.description}。您可以这样问我：\n${examplesOf(assistant)
    .map(example => `- ${example}`)
    .join('\n')}`

const smallTalk: [said: RegExp, answer: (assistant: Assistant) => string][] = [
  [/^(?:你好|您好|早上好|早|在吗)[，,。！!？?~\s]*$/i, greetingOf],
  [
    /你(?:能|会|可以)(?:做|干|帮我做|帮我)?(?:些)?什么|你是谁|^(?:[你您]们?)?有什么(?:功能|用)|^帮助$|怎么用你/,
    introduction,
  ],
  [/^(?:谢谢|多谢|好的?|确定|取消|跳过)[你您啦了，,。！!~\s]*$/, () => '好的，有事随时问我。'],
]

/** What an assistant says. What it does not know, it says plainly. */
export function answerAs(assistant: Assistant, question: Question): string {
  if (isEnglish(question.text)) return answerInEnglish(assistant, question)
  const said = smallTalk.find(([pattern]) => pattern.test(question.text.trim()))
  if (said) return said[1](assistant)
  const { skills = [], examples } = tradeOf(assistant.name)
  return (
    knownAnswer(question, skills) ??
    `在文库、应用和群聊里没有找到答案，这个我帮不上忙。您可以换个词在搜索框里找，或者问我“${examples.join('”或“')}”。`
  )
}

/** Nothing where nobody of the company could say anything. */
export function knownAnswer(question: Question, skills: readonly Skill[] = []): string | undefined {
  for (const skill of [...skills, ...common]) {
    const answer = skill(question)
    if (answer) return answer
  }
  return undefined
}
