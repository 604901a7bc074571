import { type LocationQueryRaw, stringifyQuery } from 'vue-router'
import { isRecord } from '#common/json'

const holdsRecords = (value: unknown) => (Array.isArray(value) ? value.some(isRecord) : isRecord(value))

/**
 * The query of a route with records among its values. The page that is opened finds them as they are; the address
 * does without them, so they are gone after a reload.
 */
export const pageQuery = (values: Record<string, unknown>) => values as LocationQueryRaw

/** A question for the page that opens. A page that is loaded anew would ask it again. */
const isQuestion = (name: string) => name === 'msg' || name === 'question'

/** The part of a query that stands in the address. */
export const addressQuery = (query: LocationQueryRaw = {}) =>
  stringifyQuery(
    Object.fromEntries(
      Object.entries(query).filter(([name, value]) => !isQuestion(name) && !holdsRecords(value)),
    ),
  )
