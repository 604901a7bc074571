import { type Skill, listed } from './question'

const after = (text: string, words: string) =>
  new RegExp(`(?:${words})([^，,。；;\\n]+)`).exec(text)?.[1]?.trim()

const wishIn = (story: string) => after(story, '我?想要|我想|我?希望|我?需要|我要')?.replace(/^能够?/, '')

/** Cuts a user story into ones that can be delivered by themselves. */
export const splitStory: Skill = ({ text }) => {
  const [, quoted = ''] = /[“"「](.+)[”"」]/s.exec(text) ?? []
  const told = text
    .replace(/^.*?(?:故事|需求|拆分?)[^：:]*[：:]/s, '')
    .replace(/^.*?[把将](.+)拆.*$/s, '$1')
    .trim()
  // without such words it is a question about something else
  if (!/故事|拆/.test(text) && !(/需求/.test(text) && wishIn(told))) return undefined
  const story = wishIn(quoted) ? quoted : told
  // a plain name is a wish, too
  const isName = story !== text.trim() && !/[，,。；;？?\n]|[太很不没难]/.test(story)
  const wish = wishIn(story) ?? (isName && story)
  if (!wish) {
    return '请写明谁想做什么，例如：\n拆分用户故事：作为销售经理，我想导出客户名单，以便月底汇报'
  }
  const who = after(story, '作为') ?? /^(.{2,8}?)(?:想|希望|需要)/.exec(story)?.[1] ?? '用户'
  const why = after(story, '以便|从而|为了|这样')
  const parts = [
    `作为${who}，我想用最简单的一种方式${wish}${why ? `，以便${why}` : ''}。`,
    `作为${who}，我想先选好范围再${wish}，以便只处理需要的部分。`,
    `作为${who}，我想知道${wish}是否成功，失败时看到原因并能重试。`,
    `作为管理员，我想决定谁可以${wish}，以便数据不外泄。`,
  ]
  return `可以拆成四个小故事，每个都能单独交付：\n${listed(parts)}\n先做第一个，用它收集反馈。`
}

/** What a sentence of an interview is, by its words; the first that fits. */
const kinds: [name: string, words: RegExp][] = [
  ['期望', /希望|想要|最好|能不能|建议|如果能|期待/],
  ['问题', /找不到|不方便|麻烦|太慢|很慢|不能|没有办?法|总是|经常|出错|失败|难|卡|丢|重复/],
  ['背景', /[^]/],
]

/** Puts what was said in an interview in order, word for word. */
export const sortInterview: Skill = ({ text }) => {
  if (!/访谈/.test(text)) return undefined
  const sentences = text
    .replace(/^.*?访谈[^：:\n]*[：:\n]?/, '')
    .split(/[。！？!?；;\n]+/)
    .map(one => one.trim())
    .filter(Boolean)
  if (!sentences.length) {
    return '请把访谈记录写在冒号后面，例如：\n整理访谈：客户每天导出两次报表。导出太慢。希望能定时发送'
  }
  const kindOf = (sentence: string) => kinds.find(([, words]) => words.test(sentence))![0]
  return ['背景', '问题', '期望']
    .map(name => [name, sentences.filter(sentence => kindOf(sentence) === name)] as const)
    .filter(([, found]) => found.length)
    .map(([name, found]) => `${name}\n${listed(found)}`)
    .join('\n')
}
