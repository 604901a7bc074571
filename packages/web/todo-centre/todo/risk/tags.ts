import { isRecord, recordsOf, textOf } from '#common/json'

/** Whatever carries marks: a cached to-do, or what a push tells of one. */
export interface Tagged {
  tagIds?: unknown
  tags?: unknown
  warningCount?: unknown
}

const idOf = (tag: unknown) => textOf(isRecord(tag) ? (tag.tagId ?? tag.id) : tag).trim()

function idsIn(tagIds: unknown): string[] {
  const list: unknown[] = Array.isArray(tagIds) ? tagIds : textOf(tagIds).split(',')
  return list.map(idOf).filter(Boolean)
}

export function todoTagIds({ tagIds, tags }: Tagged): string[] {
  const ids = idsIn(tagIds)
  return ids.length ? ids : recordsOf(tags).map(idOf).filter(Boolean)
}

export const todoTagNames = ({ tags }: Tagged): string[] =>
  recordsOf(tags)
    .map(({ tagName, name, label }) => textOf(tagName ?? name ?? label))
    .filter(Boolean)

/** The risk check has looked at it; it may have found nothing. */
export const isChecked = ({ warningCount }: Tagged): boolean => warningCount !== undefined

export const hasRiskTags = (todo: Tagged): boolean =>
  todoTagIds(todo).length > 0 || todoTagNames(todo).length > 0 || isChecked(todo)
