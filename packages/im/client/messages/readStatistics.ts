/*
 * Asks the service over HTTP who has read and who has answered messages of a group. Paths are
 * built with own, withToken adds the token to a query, and operation wraps what callers use. When
 * a check on the options fails, the wrapped function yields something falsy, and the call ends as
 * a bare error without a request.
 */
import { recordsIn } from '#common/json'
import { imService } from '../requests/imService'
import { operation } from '../requests/operation'
import type { KWIMChat } from '../types'
import { isNumber } from '../valueChecks'

/** How many have read a message that mentions members of a group. */
export interface ReadFigures {
  id: string
  sessionVersion?: number
  readCount?: number
  occupantCount?: number
  [field: string]: unknown
}

/** Who has answered a message that mentions members. */
interface Answers {
  packetId: string
  /** Addresses. */
  replyMem?: string[]
  selfReply?: boolean
  total?: number
}

interface Readers {
  list?: string[]
  readMem?: string[]
  [field: string]: unknown
}

/** Who has read and answered the messages of a group. */
export function readStatistics(chat: KWIMChat) {
  const { http, own, withToken } = imService(chat)
  const jidUtil = chat.getJIDUtil()
  // An address without an id becomes an empty string, so the result keeps the length and order of
  // the input. A missing list stays undefined.
  const idsOf = (addresses?: string[]) => addresses?.map(address => jidUtil.getID(address) ?? '')

  async function loadReadFigures(group: string, startVersion: number, endVersion: number) {
    const url = own`rooms/msgStatRead/${group}`
    const reply = await http.get<{ list?: (Omit<ReadFigures, 'id'> & { packetId: string })[] }>(
      url,
      withToken({ startVersion, endVersion }),
    )
    // The service names the id packetId. It is renamed and put last, so a field called id among
    // the figures cannot replace it: { packetId: 'm1', readCount: 2 } becomes { id: 'm1',
    // readCount: 2 }.
    return recordsIn(reply.list).map(({ packetId: id, ...figures }): ReadFigures => ({ ...figures, id }))
  }

  // loadReadFigures is handed out bare as well: it returns a promise and leaves checking the
  // versions to its caller.
  return {
    loadReadFigures,
    getMessageStatRead: operation(
      ({ id, startVersion, endVersion }: { id: string; startVersion?: number; endVersion: number }) => {
        const start = startVersion || 0
        // The window must hold something: 0 to 5 is asked for, while 5 to 5, -1 to 5 and an end
        // given as the text '5' are not.
        const isWindow = isNumber(start) && start >= 0 && isNumber(endVersion) && endVersion > start
        return id && isWindow && loadReadFigures(id, start, endVersion)
      },
    ),
    getMessageReadMem: operation(
      ({ id, to }: { id: string; to: string }) =>
        id &&
        to &&
        http
          .get<Readers>(own`rooms/msgStatRead/${to}/readMem/${id}`, withToken())
          .then(reply => ({ ...reply, list: idsOf(reply.list), readMem: idsOf(reply.readMem) })),
    ),
    /** Of a message that mentions nobody. */
    getNormalMessageReadMem: operation(
      ({ to, packetId, sessionVersion }: { to: string; packetId: string; sessionVersion: number }) =>
        http.post<{ readMems?: string[]; unreadMems?: string[] }>(
          own`rooms/msgStatRead/${jidUtil.getNode(to)}/nonAt/readMem`,
          { packetId, sessionVersion },
        ),
    ),
    /** The addresses of those who have answered a mention. */
    getMessageReplyMem: operation(
      ({ packetId, mucid }: { packetId: string; mucid: string }) =>
        packetId &&
        mucid &&
        http
          .get<{ replyMem?: string[] }>(own`rooms/msgStatRead/${mucid}/replyMem/${packetId}`, withToken())
          .then(({ replyMem }) => replyMem),
    ),
    getMessageReplyMemList: operation(
      (query: { mucid: string; startVersion?: number; endVersion: number }) => {
        // Only an undefined startVersion becomes 0 here; null is passed on as it is.
        const { mucid, startVersion = 0, endVersion } = query
        const url = own`rooms/msgStatRead/${mucid}/replyBatch`
        return http.get<{ list?: Answers[]; ts?: number }>(url, withToken({ startVersion, endVersion }))
      },
    ),
  }
}
