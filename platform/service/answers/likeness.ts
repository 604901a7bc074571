/** Words of a question that name nothing. */
const asking =
  /请问|查询|帮我|负责(?!人)|开始|结束|下次|多少钱(?:一.)?|一[台箱本把盒份个张]|麻烦你?|一下|告诉我|给我|我想|知道|什么时候|什么|哪里|哪儿|哪个|哪些|哪天|几点|几楼|多少|怎么样?|如何|为什么|谁|今天|明天|后天|昨天|[上下本这]周|有没有|有关|关于|公司|整理|资料|材料|还|的|在|有|是|了|吗|呢|吧|我|你|您|们/g

/** In characters. What is longer was pasted, and begins with what is meant. */
const longest = 200

const segmenter = new Intl.Segmenter('zh', { granularity: 'word' })

const pairsOf = (word: string) =>
  Array.from({ length: word.length - 1 }, (_, index) => word.slice(index, index + 2))

/** Words by two characters each. Single ones in a row are a word that no dictionary has. */
const wordsIn = (text: string) =>
  Array.from(segmenter.segment(text), ({ segment }) => (segment.length > 1 ? ` ${segment} ` : segment))
    .join('')
    .split(' ')
    .flatMap(pairsOf)

/** What a question is about: words in Latin letters, and the others by two characters each. */
export function termsOf(question: string): string[] {
  const words = question
    .slice(0, longest)
    .toLowerCase()
    .replace(asking, ' ')
    .match(/[a-z0-9]+(?:\.[a-z0-9]+)*|\p{Script=Han}+/gu)
  return [...new Set((words ?? []).flatMap(word => (/^[a-z0-9]/.test(word) ? [word] : wordsIn(word))))]
}

/** How much of it a text speaks of: 1 is all. */
export function likeness(terms: readonly string[], text: string): number {
  const lower = text.toLowerCase()
  return terms.length ? terms.filter(term => lower.includes(term)).length / terms.length : 0
}
