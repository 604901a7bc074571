import { appCategories } from '../company/applications'
import { news } from '../company/news'
import * as partner from '../company/sheets/lanhai'
import { readArticles, readSheet } from '../company/sheets/read'
import * as own from '../company/sheets/xinghe'
import { ownTenant } from '../company/tenantOf'
import { titles } from '../segments/applications/sheets'
import { nameOf } from '../library/entries'
import { roles } from '../library/rights'
import { likeness, termsOf } from './likeness'
import { hasDate } from './matters'
import { type Question, type Skill, listed } from './question'

/** Something to read: its lines say what it is about. */
interface Finding {
  title: string
  place: string
  lines: string[]
}

const linesOf = (text: string) =>
  text
    .split('\n')
    .map(line => line.replace(/^(?:[#>*-]+|\d+\.) /, '').replaceAll('\t', '，'))
    .filter(Boolean)

/** In bytes: nobody asks for a sentence of a film. */
const longest = 2_000_000

/** Documents that the member may read. */
function documentsFor({ company, member }: Question): Finding[] {
  const { library } = company
  return library.entries
    .everywhere()
    .filter(entry => !entry.isFolder && library.roleOf(entry, String(member)) >= roles.preview)
    .map(entry => ({
      title: nameOf(entry),
      place: `文库 > ${library.groupOf(entry.library)?.name ?? '我的文件'}`,
      lines: entry.size > longest ? [] : linesOf(company.files.textOf(entry.file) ?? ''),
    }))
}

/** Of these the service works out what is true at the moment, and for whom. */
const changing = ['salary', 'invoices', 'assets', 'contracts', 'sales']

/** What the company's applications hold for everybody: articles, lists, and what is behind their rows. */
function pagesOf({ company, tenant }: Question): Finding[] {
  const { articles, tables } = tenant === ownTenant ? own : partner
  const offered = appCategories(company.url, tenant).flatMap(({ sub }) => sub)
  const names = Object.fromEntries(offered.map(({ serviceCode, serviceName }) => [serviceCode, serviceName]))
  const written = Object.entries(articles).flatMap(([code, text]) =>
    readArticles(text, company.now()).rows.map(row => ({
      title: row.cells[0]!,
      place: names[code] ?? titles[code] ?? '应用',
      lines: linesOf(row.text ?? ''),
    })),
  )
  const lists = Object.entries(tables).flatMap(([code, text]) => {
    const title = names[code]
    if (!title || changing.includes(code)) return []
    const { rows } = readSheet(text, company.now())
    const details = rows.map(({ cells, facts = [], text: more = '' }) => ({
      title: cells.join('，'),
      place: title,
      lines: [...linesOf(more), ...facts.map(([name, value]) => `${name}：${value}`)],
    }))
    return [
      {
        title,
        place: '应用',
        lines: rows.map(({ cells }) => cells.join('，')),
      },
      ...details,
    ]
  })
  return [...written, ...lists]
}

/** Requests and bills that the member has started or decides on. */
function billsOf({ company, member, tenant }: Question): Finding[] {
  const { workItems } = company
  return [...workItems.of(String(member), tenant), ...workItems.startedBy(String(member), tenant)].map(
    item => ({
      title: item.title,
      place: '审批中心',
      lines: [
        item.content,
        ...(workItems.moreOf(item.id).document?.fields ?? []).map(([name, value]) => `${name}：${value}`),
      ],
    }),
  )
}

const newsFor = ({ tenant }: Question): Finding[] =>
  tenant === ownTenant
    ? news.map(({ title, text }) => ({ title, place: '星河早报', lines: linesOf(text) }))
    : []

const allFor = (question: Question): Finding[] =>
  [documentsFor, pagesOf, billsOf, newsFor].flatMap(read => read(question))

/** As much as one reads at a glance. */
const mostLines = 6

/** A heading says what comes below it. */
const isHeading = (line: string) => !/[，。：:、]/.test(line)

/** The lines that say more of the question than the title does, else the first ones. */
function excerpt({ title, lines }: Finding, terms: readonly string[]): string {
  const text = lines.filter(line => !title.startsWith(line))
  const more = terms.filter(term => !title.toLowerCase().includes(term))
  const tells = (line: string) =>
    more.length ? likeness(more, line) > 0 : isHeading(line) && likeness(terms, line) > 0.6
  const telling = text.filter((line, index) => {
    const above = text.slice(0, index).findLast(isHeading)
    return tells(line) || (above !== undefined && !isHeading(line) && tells(above))
  })
  const found = telling.length ? telling : text
  return [...found.slice(0, mostLines), ...(found.length > mostLines ? ['……'] : [])].join('\n')
}

const tell = (found: Finding, terms: readonly string[]) =>
  `《${found.title}》（${found.place}）：\n${excerpt(found, terms)}`

/** Looks through documents, applications and bills. Most of what was asked for has to stand in them. */
export const search: Skill = question => {
  const terms = termsOf(question.text)
  const asksWhen = /什么时候|几点|哪天/.test(question.text)
  const [best, ...others] = allFor(question)
    .map(found => {
      const text = [found.title, ...found.lines].join('\n')
      const [inTitle, inAll] = [likeness(terms, found.title), likeness(terms, text)]
      // a name counts for more than a word somewhere in the text
      return { ...found, inTitle, inAll, rank: inAll + inTitle / 2 + Number(asksWhen && hasDate(text)) / 4 }
    })
    // a single word may stand anywhere
    .filter(({ inTitle, inAll }) => inAll > 0.6 && (terms.length > 1 || inTitle))
    .toSorted((one, other) => other.rank - one.rank)
  if (!best) return undefined
  const more = others
    .filter(({ place }) => place !== best.title)
    .slice(0, 3)
    .map(({ title }) => `《${title}》`)
  return tell(best, terms) + (more.length ? `\n另外还有${more.join('、')}。` : '')
}

/** What is written under that title. */
export function quote(question: Question, title: string): string | undefined {
  const found = allFor(question).find(one => one.title === title)
  return found && tell(found, [])
}

/** What people call things that have another name where they are written down. */
const otherNames: [said: RegExp, title: string][] = [
  [/[上下]班|午休|作息/, '上下班时间'],
  [/(?:住宿|差旅|出差|酒店).*(?:标准|多少|多贵|上限|酒店)/, '差旅标准'],
  [/进展|进度/, '目标管理'],
  [/社保|公积金/, '社保和公积金'],
]

export const standing: Skill = question => {
  const { text } = question
  const named = text.length > 5 && allFor(question).find(one => one.title.includes(text))
  if (named) return tell(named, [])
  const title = otherNames.find(([said]) => said.test(text))?.[1]
  return title && quote(question, title)
}

/** "公司最近有什么新闻？" */
export const latestNews: Skill = ({ tenant, text }) =>
  tenant === ownTenant && /新闻|早报|新鲜事/.test(text)
    ? `星河早报最近写了：\n${listed(news.toReversed().map(({ title, digest }) => `${title}：${digest}`))}`
    : undefined
