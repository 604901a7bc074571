import { talkIn } from '../../answers/groupTalk'
import { newsOf, weightOf } from '../../answers/matters'
import { listed } from '../../answers/question'
import { type Call, isFields } from '../../http/call'
import { StreamedReply } from '../../http/reply'
import type { Routes } from '../../http/routes'
import { type Translate, translatorFor } from '../../pages/language'

/** Milliseconds between two pieces. */
const pause = 40

const event = (record: object) => `data: ${JSON.stringify(record)}\n\n`

/** The messages of a prompt: who wrote, and what. */
function linesOf(prompt: string): { role: string; content: string }[] {
  const list = /"""\n(\[\n[^]*\n\])\n"""$/.exec(prompt)?.[1]
  return list ? (JSON.parse(list) as { role: string; content: string }[]) : []
}

const most = 5

/** As much as tells one message from another, whatever the mentions in it are called. */
const coreOf = (text: string) =>
  text
    .replace(/@\S+\s/g, '')
    .replace(/\s+/g, ' ')
    .trim()
    .slice(0, 200)

/** The prompt hides who is a robot: what robots have said and heard is known by its words. */
function robotTalkFor({ backend, member }: Call): Set<string> {
  const groups = backend.messenger.groups.of(String(member))
  const said = talkIn(backend, groups, String(member)).filter(({ isWithRobot }) => isWithRobot)
  return new Set(said.map(({ text }) => coreOf(text)))
}

/** Each matter with who said it. Where a conclusion is asked for, it counts what is settled. */
function sumUp(prompt: string, robotTalk: ReadonlySet<string>, t: Translate): string {
  const lines = linesOf(prompt)
    .filter(({ content }) => !robotTalk.has(coreOf(content)))
    .map(({ role, content }) => ({ speaker: role, text: content.replace(/ ?@#/g, '#') }))
  const matters = newsOf(lines, most)
  if (!matters.length) return t('这些消息里没有需要留意的事。')
  const told = matters.map(({ speaker, text }) => `${speaker}${t('：')}${text}`)
  const [speakers, settled] = [
    String(new Set(lines.map(({ speaker }) => speaker)).size),
    String(matters.filter(({ text }) => weightOf(text)).length),
  ]
  const conclusion = t('总结：{speakers}位同事参与了讨论，{settled}件事有了负责人或时间。', {
    speakers,
    settled,
  })
  return listed(told) + (prompt.includes('🤖') ? `\n🤖${conclusion}` : '')
}

/** Cut anywhere, as a language model's pieces are. */
async function* write(text: string) {
  for (const result of text.match(/[^]{1,3}/gu) ?? []) {
    yield event({ result })
    await new Promise(done => setTimeout(done, pause))
  }
  yield event({ result: '', finish_reason: 'stop' })
}

const promptOf = ({ fields: { variables } }: Call) =>
  isFields(variables) && typeof variables.prompt === 'string' ? variables.prompt : ''

/** What the language service writes. */
export const summaryRoutes: Routes = {
  'POST /report/rest/api/prompt/template/v1/:id': call =>
    new StreamedReply(write(sumUp(promptOf(call), robotTalkFor(call), translatorFor(call))), {
      'Content-Type': 'text/event-stream',
    }),
}
