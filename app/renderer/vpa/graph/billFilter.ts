import { type Fields, fieldsOf, recordsOf, textOf } from '#common/json'

function valueOf({ ref_return, enum_type }: Fields, { dataId, name, text, code }: Fields): unknown {
  if (ref_return === 'code' || enum_type) return code
  if (dataId && ref_return !== 'name') return dataId
  return name || text || ''
}

/** What the question said of a list of documents, so that it opens with just those. */
export const billFilter = (hit: Fields) => ({
  basicVOs: recordsOf(hit.items).flatMap(item => {
    const [value] = recordsOf(item.queryvalue)
    return value ? [{ field: textOf(item.field_name), value1: valueOf(item, value) }] : []
  }),
})

/** The portal opens a list so. Without it, nobody does. */
export function openFiltered(serviceCode: string, filter: object): boolean {
  const { openService } = fieldsOf(fieldsOf((globalThis as { cb?: unknown }).cb).ai)
  if (typeof openService !== 'function') return false
  ;(openService as (code: string, filter: object) => void)(serviceCode, filter)
  return true
}
