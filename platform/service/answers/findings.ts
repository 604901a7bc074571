import { news } from '../company/news'
import { ownTenant } from '../company/tenantOf'
import { colleaguesFor } from './colleagues'
import { likeness, termsOf } from './likeness'
import type { Line } from './lines'
import { type Question, type Skill, listed } from './question'
import { type Source, sourcesFor } from './sources'
import { type Wish, anything, isListed, whereabouts, wishIn } from './wishes'

/** As much as one reads at a glance. */
const mostLines = 8

/** Whole parts, each below its heading. */
function excerpt({ title, lines }: Source): string {
  const parts: string[][] = []
  for (const [index, { heading, text }] of lines.entries()) {
    if (!index || heading !== lines[index - 1]!.heading) {
      parts.push(heading && !title.startsWith(heading) ? [heading] : [])
    }
    parts.at(-1)!.push(text)
  }
  const shown: string[] = []
  for (const part of parts) {
    if (shown.length && shown.length + part.length > mostLines) break
    shown.push(...part.slice(0, mostLines))
  }
  const isCut = shown.length < parts.flat().length
  return [...shown, ...(isCut ? ['……'] : [])].join('\n')
}

const tell = (source: Source) =>
  `${source.speaker ? `${source.speaker}${source.place}说` : `《${source.title}》（${source.place}）`}：\n${excerpt(source)}`

interface Ranked extends Source {
  rank: number
}

/** "打印纸：128 元" is about paper. */
const labelOf = (text: string) => /^([^，。：]+)：/.exec(text)?.[1] ?? ''

/** The lines of a source that answer best. Most of what was asked for has to stand there. */
function bestOf(source: Source, terms: readonly string[], wish: Wish, names: readonly string[]): Ranked[] {
  const { title, place, about = '', speaker, lines } = source
  const known = `${title}\n${place}\n${about}`
  // what is asked about comes first, and what kind of thing that is after it
  const isOther = !likeness(terms.slice(0, 1), [known, ...lines.map(({ text }) => text)].join('\n'))
  if (wish.isOfOne && isOther) return []
  const people = speaker ? [...names, '我'] : names
  const isPrecise = wish !== anything
  const rankOf = (line: Line) => {
    const { heading = '', text } = line
    if (!wish.holds(text, people)) return 0
    if (wish.kind && !isListed(line, wish.kind, known)) return 0
    // a list is told whole, whatever single lines of it say
    const said = wish.kind ? heading : `${heading}\n${text}`
    const all = likeness(terms, speaker ? text : `${known}\n${said}`)
    // a single word may stand anywhere
    const isNamed = speaker ? wish !== anything : likeness(terms, `${known}\n${labelOf(text)}`) > 0
    if (all <= 0.6 || (terms.length < 2 && !isNamed)) return 0
    const telling = isPrecise ? said : title === heading ? '' : heading
    return all + likeness(terms, telling) / 2 + Number(wish.name?.test(said) ?? 0) / 3
  }
  const ranks = lines.map(rankOf)
  const best = Math.max(0, ...ranks)
  if (!best) return []
  // a name counts for more than a word somewhere in the text
  const rank = best + likeness(terms, title) / 2
  return [{ ...source, lines: lines.filter((_, index) => ranks[index] === best), rank }]
}

/** Looks through documents, applications, bills and groups for what answers the question. */
export const search: Skill = question => {
  const terms = termsOf(question.text)
  const names = colleaguesFor(question).map(({ name }) => name)
  const sources = sourcesFor(question)
  const lookFor = (wish: Wish) =>
    sources
      .flatMap(source => bestOf(source, terms, wish, names))
      .toSorted((one, other) => Number(one.isSent ?? 0) - Number(other.isSent ?? 0) || other.rank - one.rank)
  const wish = wishIn(question.text)
  const found = lookFor(wish)
  // where a document is, its place says
  const [best, ...others] = found.length || wish !== whereabouts ? found : lookFor(anything)
  if (!best) return undefined
  const more = others
    .filter(({ title, place }) => title && place !== best.title && title !== best.place)
    .slice(0, 3)
    .map(({ title }) => `《${title}》`)
  return tell(best) + (more.length ? `\n另外还有${more.join('、')}。` : '')
}

/** What is written under that title. */
export function quote(question: Question, title: string): string | undefined {
  const found = sourcesFor(question).find(one => one.title === title)
  return found && tell(found)
}

/** What people call things that have another name where they are written down. */
const otherNames: [said: RegExp, title: string][] = [
  [/[上下]班|午休|作息/, '上下班时间'],
  [/(?:住宿|出差|酒店).*(?:标准|多少|多贵|上限|酒店)|差旅.*标准/, '差旅标准'],
  [/^(?:现在|目前|最近|我们|公司|项目|工作|的)*(?:进展|进度)/, '目标管理'],
  [/社保|公积金/, '社保和公积金'],
]

export const standing: Skill = question => {
  const { text } = question
  const named = text.length > 5 && sourcesFor(question).find(one => one.title.includes(text))
  if (named) return tell(named)
  const title = otherNames.find(([said]) => said.test(text))?.[1]
  return title && quote(question, title)
}

/** "公司最近有什么新闻？" */
export const latestNews: Skill = ({ tenant, text }) =>
  tenant === ownTenant && /新闻|早报|新鲜事/.test(text)
    ? `星河早报最近写了：\n${listed(news.toReversed().map(({ title, digest }) => `${title}：${digest}`))}`
    : undefined
