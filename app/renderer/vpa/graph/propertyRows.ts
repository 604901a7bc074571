/*
 * Turns a node's properties into rows ready to draw, whose values hold text pieces, a picture or a
 * link. propertyRows finds the rule for a column in the style of the node's table, drops hidden
 * rows and hands each value to valueOf, which picks the form by the rule's showMode. Lines of
 * marked columns then go through splitHitMarks, which cuts out the search marks.
 */
import { type Fields, fieldsOf, own, recordsOf, textOf } from '#common/json'
import { type ColumnRule, type GraphDefinition, styleIn } from './definitions'
import type { NodeLink } from './openNode'
import type { GraphNode } from './service'

export interface TextPiece {
  text: string
  /** "red" or "bolderRed red": what a search has found. */
  mark?: string
}

export interface ShownValue {
  /** One for each line. */
  lines?: TextPiece[][]
  picture?: string
  link?: NodeLink & { extraConfig: Fields }
}

export interface PropertyRow {
  name: string
  /** It was asked for. */
  isHit: boolean
  values: ShownValue[]
}

/** The service marks what it has found by these, in texts that are no markup otherwise. */
const mark = /<span class ='(red|bolderRed)'>(.*?)<\/span>/gs

/**
 * Walks the matches in order, with end as the place after the last one. A text x, then y marked
 * red, then z gives three pieces. Empty texts between neighbouring marks are filtered out, so an
 * empty text gives no pieces.
 */
export function splitHitMarks(text: string): TextPiece[] {
  const pieces: TextPiece[] = []
  let end = 0
  for (const { index, 0: whole, 1: kind, 2: found = '' } of text.matchAll(mark)) {
    pieces.push({ text: text.slice(end, index) })
    pieces.push({ text: found, mark: kind === 'red' ? 'red' : 'bolderRed red' })
    end = index + whole.length
  }
  return [...pieces, { text: text.slice(end) }].filter(piece => piece.text)
}
const withoutMarks = (text: string) => text.replace(mark, '$2')

const linkModes = ['thirdUrl', 'link', 'screenshot', 'name', 'jumpConfig', 'filePreview']
/** These show what their address is called. */
const namedModes = ['name', 'filePreview']
const noRule: Partial<ColumnRule> = {}

interface Column {
  name: string
  rule: Partial<ColumnRule>
  isMarked: boolean
}

function valueOf(value: Fields, { name, rule, isMarked }: Column): ShownValue {
  const [text, ownName, mode = ''] = [textOf(value.value).trim(), textOf(value.name), rule.showMode]
  const isLink = linkModes.includes(mode) && (rule.jump ?? 0) > 0
  // An address must not carry the marks, or the link and the picture would point elsewhere.
  const address = isMarked ? withoutMarks(text) : text
  // A filePreview shows its name but gets no link, and neither does an empty text.
  const link =
    isLink && mode !== 'filePreview' && text
      ? { address, name: ownName || name, mode, extraConfig: rule.extraConfig ?? {} }
      : undefined
  if (mode === 'screenshot' && text) return { picture: address, link }
  const shown = isLink && namedModes.includes(mode) ? ownName : text
  // A link stays one line; other texts are split after \r\n has become \n, so a\r\nb gives two
  // lines with no stray \r.
  const lines = isLink ? [shown] : shown.replaceAll('\r\n', '\n').split('\n')
  return { lines: lines.map(line => (isMarked ? splitHitMarks(line) : [{ text: line }])), link }
}

/** What is known of a node, as its table wants it shown. */
export function propertyRows(
  node: GraphNode,
  definition: GraphDefinition | undefined,
  asked: readonly string[],
): PropertyRow[] {
  const columns = styleIn(definition, node.tableId)?.columns ?? {}
  return node.property.flatMap(property => {
    const rule = own(columns, property.columnId) ?? noRule
    const values = property.type === 'array' ? recordsOf(property.value) : [fieldsOf(property.value)]
    // All values of an array count together: one filled value keeps the row.
    const isEmpty = !values
      .map(({ value }) => textOf(value))
      .join('')
      .trim()
    if (rule.isHidden || (isEmpty && rule.hidesEmpty)) return []
    const name = textOf(property.name)
    const isMarked =
      Boolean(node.searchByKeyword) && Boolean(definition?.markedColumns.includes(textOf(property.columnId)))
    const shown = values.map(value => valueOf(value, { name, rule, isMarked }))
    return [{ name, isHit: asked.includes(name), values: shown }]
  })
}
