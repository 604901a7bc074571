/*
 * Sends a group a series of huge, deeply nested or oddly shaped messages and then an ordinary one,
 * which has to show up all the same. The first client meets them as they come; a second start then
 * opens the conversation that holds them and must still take a new message.
 */
import { it } from 'vitest'
import { startReturning } from './company'

const { service, start, first } = await startReturning(1001)
const group = { to: 'group_810001_5002', type: 'groupchat' } as const

const longest = 900_000
const of = (sign: string, length = longest) => sign.repeat(length / sign.length)
const card = (text: string) => ({
  extend_type: 'robotMessage',
  customData: { contentZone: [{ type: 'markdownView', data: { text } }] },
})
const quoted = (content: object) => ({
  reply_message: { id: 'q1', from: '2001', contentType: 18, date: 1, content: JSON.stringify(content) },
})

/** What a colleague can send without anybody asking for it. */
const sent: [content: unknown, extend?: object][] = [
  [of('[')],
  [{ a: 1 }],
  ['引用', quoted({ extend: card(of(' ')) })],
  ['引用', quoted({ extend: card(of(' ', 150_000)) })],
  ['日程邀请', { zeqdata: { title: '日程', content: of('@a'), notifyType: 'app' } }],
  ['日程邀请', { zeqdata: { title: '日程', content: of('@a', 150_000), notifyType: 'app' } }],
  ['回答', card(of('```echarts\n ', 150_000))],
  ['回答', card(of('```\n', 150_000))],
  ['代码', card(`\`\`\`js\n${of('<!--', 150_000)}`)],
  ['名片', { extend_type: 'cardMessage', title: of('(', 150_000), content: of('<', 20_000) }],
  ['欢迎', { extend_type: 'promptMessage', customData: {} }],
]

it('shows the next message at once, whatever has come before it', async () => {
  await first.open('产品研发部')
  for (const [content, extend] of sent) {
    // The extension travels as JSON text, and its key is left out where there is none.
    const body = { content, ...(extend && { extend: JSON.stringify(extend) }) }
    service.control.message({ ...group, from: 2001, content: body })
  }
  // The brackets nest 90000 deep and close properly, so this is valid JSON that strains a parser
  // by its depth.
  const nested = `{"content":${of('[', 90_000)}${of(']', 90_000)}}`
  for (const content of [nested, '会议室换到五楼了'])
    service.control.message({ ...group, from: 2001, content })
  await first.hears('会议室换到五楼了')
  await first.stop()

  const again = await start()
  await again.open('产品研发部')
  service.control.message({ ...group, from: 2001, content: '带上电脑' })
  await again.hears('带上电脑')
  // grey lines name who wrote them, once the names are there
  await again.hears('李四：欢迎')
})
