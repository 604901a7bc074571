/*
 * Recognises a few kinds of text by patterns and answers from the operations data, from the text
 * itself or with a fixed passage. The skills share no state and do not call each other; undefined
 * means that a text is not theirs.
 */
import * as operations from '../company/operations'
import { mattersOf, weightOf } from './matters'
import { type Skill, listed } from './question'

/** Out of notes that were pasted: what has somebody to do it, or a date. */
export const minutes: Skill = ({ text }) => {
  // A title goes first, up to its colon or line end: "会议纪要：甲。乙" leaves 甲 and 乙.
  const lines = text
    .replace(/^[^\n：:]*(?:纪要|记录|整理|待办)[^\n：:]*[：:\n]/, '')
    .split(/[。；;\n]+/)
    .map(line => line.trim())
    .filter(Boolean)
  if (lines.length < 2) return undefined
  // All lines get the same speaker, because mattersOf folds a short reply into the matter before
  // it only when the speaker changes.
  const matters = mattersOf(lines.map(line => ({ speaker: '', text: line }))).map(one => one.text)
  const toDo = matters.filter(weightOf)
  const rest = matters.filter(line => !weightOf(line))
  const part = (name: string, found: string[]) => (found.length ? [`${name}\n${listed(found)}`] : [])
  return [...part('待办', toDo), ...part('其他内容', rest)].join('\n')
}

export const whoIsOnDuty: Skill = ({ company, text }) => {
  if (!/值班/.test(text)) return undefined
  const names = operations.duty.map(([day]) => day)
  const shift = text.includes('明天') ? 1 : 0
  // A day named in the text wins over today and tomorrow. The remainder carries Saturday over: 6 +
  // 1 gives 0, which is 周日.
  const asked =
    names.find(name => text.includes(name)) ??
    `周${'日一二三四五六'[(new Date(company.now()).getDay() + shift) % 7]}`
  if (text.includes('本周'))
    return operations.duty.map(([day, who, phone]) => `${day}：${who}，分机 ${phone}`).join('\n')
  const found = operations.duty.find(([day]) => day === asked)
  return found ? `${asked}值班：${found[1]}，分机 ${found[2]}。` : `${asked}没有安排值班。`
}

export const builds: Skill = ({ text }) =>
  /构建|部署|预发|(?:哪个|最新).*版本/.test(text)
    ? operations.builds.map(({ version, result }) => `${version}：${result}`).join('\n')
    : undefined

/** With code, as answers about programs have it. */
export const resending: Skill = ({ text }) =>
  /为什么|原因|怎么/.test(text) && /重发|断线|断网/.test(text)
    ? `原因是**重连后没有去重**。补发前先核对消息 id 即可：

\`\`\`typescript
for (const message of outbox.pending()) {
  if (!seen.has(message.id)) await resend(message)
} // 已送达的跳过
\`\`\`
`
    : undefined
