import { fieldsOf, recordsOf, textOf } from '#common/json'
import { lang } from '#common/language'
import type { InformationRow } from '#http/contactRecords'

/** A line of the card: what it says, and what a click on it gets. */
export interface InformationLine {
  name: string
  title: string
  text: string
  value: unknown
  hasArrow: boolean
}

const counts = ['subordinate_count', 'custom_digitalChildListSize']

/** The record in a value: the value itself, or the first of a list. */
export const recordIn = (value: unknown) => fieldsOf(Array.isArray(value) ? value[0] : value)

function textOfValue(value: unknown) {
  const text = textOf(value)
  return text && text !== '0' ? text : textOf(recordIn(value).name)
}

function lineOf({ name, title = '', value, canClick }: InformationRow): InformationLine {
  const text = textOfValue(value)
  return {
    name,
    title,
    text: text && name === 'subordinate_count' ? lang('<%=num%>人', { num: text }) : text,
    value,
    hasArrow: Boolean(canClick || recordIn(value).canClick) || counts.includes(name),
  }
}

/** Each part-time post has several lines. */
const partTimeLines = (posts: unknown): InformationLine[] =>
  (Array.isArray(posts) ? posts : []).flatMap(recordsOf).map(item => {
    const name = textOf(item.name)
    const line = lineOf({ name, title: textOf(item.title), value: item.value })
    return { ...line, value: item, hasArrow: name === 'parttime_dept' }
  })

/** What the service says of a member, line by line; what says nothing has none. */
export const linesOf = (information: readonly InformationRow[] = []): InformationLine[] =>
  information
    .flatMap(row => (row.name === 'parttime' ? partTimeLines(row.value) : lineOf(row)))
    .filter(({ text }) => text)
