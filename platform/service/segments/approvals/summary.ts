import type { Field } from './forms'

const dayIn = (date: string) => date.replace(/^\d+-0?(\d+)-0?(\d+)$/, '$1 月 $2 日')

/** A request in one line, as its maker would tell it: "年假，1 月 4 日至 1 月 5 日，回家探亲". */
export function summaryOf(fields: Field[], values: string[]): string {
  return fields
    .filter(({ kind }) => kind !== 'file')
    .map(({ name, kind }, index) => {
      const value = values[index]!
      if (kind === 'number') return `，${name} ${Number(value).toLocaleString('en') || value}`
      if (kind === 'money') return `，${name} ${value}`
      if (kind === 'time' && fields[index - 1]?.kind === 'time') return `–${value}`
      if (kind !== 'date') return `，${value}`
      if (fields[index - 1]?.kind !== 'date') return `，${dayIn(value)}`
      return value === values[index - 1] ? '' : `至 ${dayIn(value)}`
    })
    .join('')
    .slice(1)
}
