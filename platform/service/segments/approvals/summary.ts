/*
 * Turns the fields of a request into one readable line. The line is built from the stored values
 * each time, so that each reader gets it in his own language; where the form is not found, the
 * content kept with the work item is used.
 */
import { tenantOf } from '../../company/tenantOf'
import type { Call } from '../../http/call'
import { unmarked } from '../../http/markup'
import { type Translate, languageOf, translator } from '../../pages/language'
import { datesIn } from '../../work/titles'
import type { WorkItem } from '../../work/workItems'
import { type Field, formOf } from './forms'

/**
 * Turns 2027-01-04 into "1 月 4 日", without the leading zeros; text of another form stays as it is.
 */
const dayIn = (date: string) => date.replace(/^\d+-0?(\d+)-0?(\d+)$/, '$1 月 $2 日')

/** A request in one line, as its maker would tell it: "年假，1 月 4 日至 1 月 5 日，回家探亲". */
export function summaryOf(fields: Field[], values: string[], t: Translate = text => text): string {
  // Each part that can come first starts with this comma, and the final slice cuts off that first
  // one by its length, which may differ between languages.
  const comma = t('，')
  const summary = fields
    .filter(({ kind }) => kind !== 'file')
    .map(({ name, kind, options }, index) => {
      // `index` counts the fields left after the filter, so `values` has no place for a file
      // field.
      const value = values[index]!
      if (kind === 'number') return `${comma}${t(name)} ${Number(value).toLocaleString('en') || value}`
      if (kind === 'money') return `${comma}${t(name)} ${value}`
      if (kind === 'time' && fields[index - 1]?.kind === 'time') return `–${value}`
      if (kind !== 'date') return `${comma}${options ? t(value) : value}`
      if (fields[index - 1]?.kind !== 'date') return `${comma}${dayIn(value)}`
      // The second of two neighbouring dates closes the range; if it equals the first, a single
      // day, it adds nothing.
      return value === values[index - 1] ? '' : `至 ${dayIn(value)}`
    })
    .join('')
    .slice(comma.length)
  return unmarked(summary)
}

/** What was asked for, in the words of whoever reads it. */
export function contentFor(call: Call, { id, content }: WorkItem): string {
  const { form: code = '', fields = [] } = call.backend.workItems.moreOf(id).document ?? {}
  const form = formOf(code, tenantOf(call))
  const language = languageOf(call)
  const values = fields.map(([, value]) => value)
  return datesIn(form ? summaryOf(form.fields, values, translator(language)) : content, language)
}
