import { assistantIdOf } from '#common/ids'
import { newestRequest } from '#common/newestRequest'
import { isError, serviceApi } from '#http'
import { recordPictures } from '#web/base'

/** The assistant of the tenant that answers questions. */
export interface SearchAgent {
  staffId: string
  avatar: string
}

let known: SearchAgent | undefined
const asking = newestRequest()

/**
 * Asks for it once; with `force` again, as after a change of space. Another company's agent must not hear of a
 * question: the one before is forgotten first.
 */
export async function getCachedSearchAgent(force = false): Promise<SearchAgent | undefined> {
  if (known && !force) return known
  known = undefined
  const isWanted = asking.begin()
  try {
    const reply = await serviceApi.globalsearch.getSearchAgentStaff()
    if (!isWanted()) return known
    if (isError(reply) || !reply.staffId) return
    known = { staffId: String(reply.staffId), avatar: reply.figureUrl || recordPictures.builtInAssistant! }
    return known
  } catch {
    return undefined
  }
}

/** Where one talks to it. */
export const getPubAccountRoute = (staffId: string): string =>
  `/main/im/${assistantIdOf(staffId)}/pubaccount/0`
