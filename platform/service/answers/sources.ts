import { appCategories } from '../company/applications'
import { news } from '../company/news'
import { spaces } from '../company/people'
import * as partner from '../company/sheets/lanhai'
import { readArticles, readSheet } from '../company/sheets/read'
import * as own from '../company/sheets/xinghe'
import { ownTenant } from '../company/tenantOf'
import { type Entry, nameOf } from '../library/entries'
import { roles } from '../library/rights'
import { dealsIn, titles } from '../segments/applications/sheets'
import { talkIn } from './groupTalk'
import { type Line, linesOf, tellRow } from './lines'
import type { Question } from './question'

/** Something to read: its lines say what it is about. */
export interface Source {
  title: string
  place: string
  lines: Line[]
  /** What else it is known by: whoever asks for a customer's contract means this one. */
  about?: string
  /** Somebody said it in a chat: then it has no title, and "我" is this member. */
  speaker?: string
  /** A file out of a chat: often a draft of what others know by now. */
  isSent?: boolean
}

/** In bytes: nobody asks for a sentence of a film. */
const longest = 2_000_000

/** Documents that the member may read, the newest first. */
function documentsFor({ company, member }: Question): Source[] {
  const { files, library, people } = company
  const linesIn = ({ file, size, creator }: Entry): Line[] => {
    const text = size > longest ? undefined : files.textOf(file)
    return text ? linesOf(text) : [{ text: `${people.get(Number(creator))?.name ?? '同事'}上传` }]
  }
  return library.entries
    .everywhere()
    .filter(entry => !entry.isFolder && library.roleOf(entry, String(member)) >= roles.preview)
    .toSorted((one, other) => other.updated - one.updated)
    .map(entry => ({
      title: nameOf(entry),
      place: `文库 > ${library.groupOf(entry.library)?.name ?? '我的文件'}`,
      lines: linesIn(entry),
    }))
}

/** These are the member's own, and tell him more on their pages. */
const personal = ['salary', 'invoices', 'assets']

/** What the company's applications hold for everybody: articles, lists, and what is behind their rows. */
function pagesOf({ company, tenant }: Question): Source[] {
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
    if (!title || personal.includes(code)) return []
    const sheet = readSheet(text, company.now())
    const { columns = [], rows } = code === 'sales' ? dealsIn(company, tenant, sheet) : sheet
    const named = Math.max(columns.indexOf('标题'), 0)
    const details = rows.map(({ cells, facts = [], text: more = '' }) => ({
      title: cells[named]!,
      place: title,
      about: cells.join('\n'),
      lines: [
        { text: tellRow(columns, cells, named) },
        ...linesOf(more),
        ...facts.map(([name, value]) => ({ text: `${name}：${value}` })),
      ].map(line => ({ heading: cells[named], ...line })),
    }))
    const all = rows.map(({ cells }) => ({
      text: `${cells[named]}，${tellRow(columns, cells, named)}`,
      isItem: true,
    }))
    return [{ title, place: '应用', about: columns[named], lines: all }, ...details]
  })
  return [...written, ...lists]
}

/** Requests and bills that the member has started or decides on. */
function billsOf({ company, member, tenant }: Question): Source[] {
  const { workItems } = company
  return [...workItems.of(String(member), tenant), ...workItems.startedBy(String(member), tenant)].map(
    item => {
      const fields = workItems.moreOf(item.id).document?.fields ?? []
      return {
        title: item.title,
        place: '审批中心',
        about: fields.map(([, value]) => value).join('\n'),
        lines: [item.content, ...fields.map(([name, value]) => `${name}：${value}`)].map(text => ({ text })),
      }
    },
  )
}

const newsFor = ({ tenant }: Question): Source[] =>
  tenant === ownTenant
    ? news.map(({ title, text }) => ({ title, place: '星河早报', lines: linesOf(text) }))
    : []

const isQuestion = (text: string) => /[?？吗呢]\s*$/.test(text)

const dayOf = new Intl.DateTimeFormat('zh-CN', { month: 'long', day: 'numeric' })

/** The member's groups in this company, or the one that hears the answer. */
function groupsFor({ company, member, tenant, group: heardIn }: Question) {
  const space = spaces.find(one => one.tenant === tenant)?.id
  return company.messenger.groups
    .of(String(member))
    .filter(group => (heardIn ? group.id === heardIn : (group.space ?? spaces[0]!.id) === space))
}

const announcementsFor = (question: Question): Source[] =>
  groupsFor(question).flatMap(({ name, settings: { announcement } }) =>
    announcement ? [{ title: '群公告', place: name, lines: linesOf(announcement.content) }] : [],
  )

/** What colleagues have told and sent each other there, the newest first. */
const talkFor = (question: Question): Source[] =>
  talkIn(question.company, groupsFor(question), String(question.member)).flatMap(
    ({ sender, text, ts, group, isWithRobot, file }): Source[] => {
      const place = `${dayOf.format(ts)}在“${group}”里`
      const written = file && file.size <= longest && question.company.files.textOf(file.path)
      if (written) return [{ title: file.name, place, lines: linesOf(written), isSent: true }]
      const speaker = question.company.people.get(Number(sender))?.name
      if (!speaker || !text || isWithRobot || isQuestion(text)) return []
      return [{ title: '', place, speaker, lines: [{ text }] }]
    },
  )

export const sourcesFor = (question: Question): Source[] =>
  [documentsFor, pagesOf, billsOf, newsFor, announcementsFor, talkFor].flatMap(read => read(question))
