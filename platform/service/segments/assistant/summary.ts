import { type Call, isFields } from '../../http/call'
import { StreamedReply } from '../../http/reply'
import type { Routes } from '../../http/routes'

/** Milliseconds between two pieces. */
const pause = 40

const event = (record: object) => `data: ${JSON.stringify(record)}\n\n`

/** The messages of a prompt: who wrote, and what. */
function linesOf(prompt: string): { role: string; content: string }[] {
  const list = /"""\n(\[\n[^]*\n\])\n"""$/.exec(prompt)?.[1]
  return list ? (JSON.parse(list) as { role: string; content: string }[]) : []
}

/** Sums up what each of a few members wrote last, in the order in which they did. */
function sumUp(prompt: string): string {
  const last = new Map(linesOf(prompt).map(({ role, content }) => [role, content]))
  const topics = [...last]
    .slice(-5)
    .map(([role, content], index) => `${index + 1}. ${role}提到“${content.slice(0, 24)}”`)
  const conclusion = prompt.includes('🤖') ? `\n🤖总结：${last.size}位同事参与了讨论。` : ''
  return topics.join('\n') + conclusion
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
    new StreamedReply(write(sumUp(promptOf(call))), { 'Content-Type': 'text/event-stream' }),
}
