/** A line of a list, and what is behind it. */
export interface Row {
  cells: string[]
  facts?: [name: string, value: string][]
  text?: string
  /** Where its page is, when that is elsewhere. */
  href?: string
  /** What can be done with it: on another page, or here and now. */
  act?: { kind: 'claim' | 'join' | 'leave'; href?: string }
}

export interface Sheet {
  /** Without them the rows are articles: a title, and its text at once. */
  columns?: string[]
  rows: Row[]
}

const units = {
  day: (date: Date, shift: number) => {
    const day = new Date(date.getFullYear(), date.getMonth(), date.getDate() + shift)
    return `${day.getMonth() + 1} 月 ${day.getDate()} 日`
  },
  month: (date: Date, shift: number) => {
    const month = new Date(date.getFullYear(), date.getMonth() + shift)
    return `${month.getFullYear()} 年 ${month.getMonth() + 1} 月`
  },
  year: (date: Date, shift: number) => String(date.getFullYear() + shift),
  /** As fields for dates want it. */
  date: (date: Date, shift: number) =>
    new Date(date.getFullYear(), date.getMonth(), date.getDate() + shift).toLocaleDateString('sv'),
}

/** "{day-8}", "{month}", "{date}" and "{year+1}" stand for dates as seen from today. */
export const dated = (text: string, now: number): string =>
  text.replace(/\{(day|month|year|date)([+-]\d+)?\}/g, (_, unit: keyof typeof units, shift = '0') =>
    units[unit](new Date(now), Number(shift)),
  )

export const inYuan = (amount: number): string =>
  `${amount.toLocaleString('en', { minimumFractionDigits: 2, maximumFractionDigits: 2 })} 元`

/** Titles and what stands below them, line by line. */
export function readArticles(text: string, now: number): Sheet {
  const lines = dated(text, now).split('\n')
  return {
    rows: lines.flatMap((title, index) => (index % 2 ? [] : [{ cells: [title], text: lines[index + 1] }])),
  }
}

/**
 * The first line names the columns, each other one is a row. Below a row stands, further in, what is behind it:
 * "| name | value" or a line of text.
 */
export function readSheet(source: string, now: number): Sheet {
  const [head = '', ...lines] = dated(source, now).split('\n')
  const rows: Row[] = []
  for (const line of lines) {
    const [, isDetail, isFact, content = ''] = /^( {2})?(\| )?(.*)$/.exec(line)!
    if (!isDetail) {
      rows.push({ cells: content.split(' | ') })
      continue
    }
    const row = rows.at(-1)!
    if (isFact) (row.facts ??= []).push(content.split(' | ') as [string, string])
    else row.text = row.text === undefined ? content : `${row.text}\n${content}`
  }
  return { columns: head.split(' | '), rows }
}
