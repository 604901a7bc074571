import { type Fields, fieldsOf } from '#common/json'
import { logger } from '#common/logger'

/** The record beside a message's content: what it answers, its card, where the whole of its text lies. */
export function readExtend(extend: unknown): Fields {
  if (!extend || typeof extend !== 'string') return fieldsOf(extend)
  try {
    return fieldsOf(JSON.parse(extend))
  } catch (err) {
    logger.error({ message: '解析extend失败', extra: { err } })
    return {}
  }
}
