import { type Fields, isRecord } from '#common/json'
import type { AnswerItem, CardProps } from '../types'

/**
 * What a card gets of its entry. It finds the fields of the answer on `data` and again on `data.data`, since the
 * service's cards read either.
 */
export function cardPropsOf({ id, data: record }: AnswerItem, step?: number): CardProps & { record: Fields } {
  const answer = record.data
  const { data: _none, ...own } = record
  const data = isRecord(answer)
    ? answer.data === undefined
      ? { ...record, ...(step && { step }), ...answer, data: answer }
      : answer
    : { ...own, ...(step && { step }) }
  return { id, modelID: record.modelID, step, data, record }
}
