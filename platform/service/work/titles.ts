import type { Translate } from '../pages/language'

/** Requests are called after who made them, "李四提交的差旅管理": everybody reads that in his own language. */
export function titleIn(title: string, t: Translate): string {
  const [, name, what] = /^(.+?)提交的(.+)$/.exec(title) ?? []
  return name && what ? t('{name}提交的{what}', { name, what: t(what) }) : title
}

/** What stands below it has its dates in the company's words: "1 月 6 日至 1 月 7 日". */
export function datesIn(content: string, language: string): string {
  if (language !== 'en_US') return content
  const day = new Intl.DateTimeFormat('en', { month: 'short', day: 'numeric' })
  return content
    .replaceAll('日至 ', '日 – ')
    .replace(/(\d+) 月 (\d+) 日/g, (_, month, date) => day.format(new Date(2000, month - 1, date)))
}
