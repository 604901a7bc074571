import { type Fields, fieldsOf, fromJson } from '#common/json'
import { logger } from '#common/logger'

/** The record beside a message's content: what it answers, its card, where the whole of its text lies. */
export function readExtend(extend: unknown): Fields {
  if (!extend || typeof extend !== 'string') return fieldsOf(extend)
  const record = fromJson(extend)
  if (record === undefined) logger.error({ message: '解析extend失败', extra: { length: extend.length } })
  return fieldsOf(record)
}
