import { path } from '../requests/imService'
import { operation, tellWholeError } from '../requests/operation'
import type { KWIMChat } from '../types'

interface Authorized {
  /** The user's service access token, which is not the IM token. */
  token: string
}

interface LaterMessage {
  messageId: string
  /** 1 for a single chat, 2 for others; and the conversation's id. */
  resourceType: 1 | 2
  resourceId: string
  ts: number
  /** JSON text of what shows the message in the list. */
  messageContent: string
}

interface LaterPage extends Authorized {
  pageNum?: number
  pageSize?: number
  status?: number
}

interface CardAnswer {
  flag?: number
  result?: unknown
  msg?: string
}

type Answer = Record<string, unknown>

/** What the portal knows of messages: the list of those to handle later, the states of cards, summaries of files. */
export function portalMessages(chat: KWIMChat) {
  const { httpIM } = chat.surroundings
  const portal = (rest: string) => chat.getServletPath().REST_DOV_HOST + rest
  const later = (rest: string) => portal(`sorrel-ec-link/postMessage/pc/${rest}`)
  const cards = (rest: string) =>
    portal(`ombra-apcom-messagecenter/message-center-web/client/cardmessage/${rest}`)
  const user = () => ({ params: { userId: chat.getUserID() } })

  /** Without the access token nothing is asked. Who asks by himself, again and again, has to know a refusal. */
  const read = <Query extends Authorized>(name: string, params: (query: Query) => object = () => ({})) =>
    operation(
      (query: Query) =>
        query.token &&
        httpIM
          .get<Answer>(later(name), { params: { ...params(query), accessToken: query.token } })
          .catch(tellWholeError),
    )
  const write = <Change extends Authorized>(
    pathOf: (change: Change) => string,
    body: (change: Change) => object | undefined = () => undefined,
  ) =>
    operation(
      (change: Change) =>
        change.token &&
        httpIM.post<Answer>(later(pathOf(change)), body(change), { params: { accessToken: change.token } }),
    )

  return {
    getMessageLiveCardInfo: operation(async ({ ids }: { ids: string[] }) => {
      const { flag, result, msg } = await httpIM
        .post<CardAnswer>(cards('query'), { ids }, user())
        .catch(tellWholeError)
      if (flag !== 0 || !result) return tellWholeError(msg)
      return result as Answer[]
    }),
    processLiveCard: operation(
      ({ id, buttonId, content }: { id: string; buttonId: string; content?: unknown }) =>
        httpIM.post<Answer>(cards('process'), { id, buttonId, content }, user()),
    ),
    getFileDigest: operation(({ fids, ytenantId }: { fids: string[]; ytenantId: string }) =>
      httpIM
        .post<{ data?: { fid: string; summary?: string }[] }>(
          // the service is known by this address, with both slashes
          portal('/sorrel-ec-file/rest/v3/pc/file/summary/query'),
          { fidList: fids },
          { option: { multiple: true }, headers: { tenantId: ytenantId } },
        )
        .catch(tellWholeError),
    ),
    getLaterMessageIds: read('getAllIdList'),
    addLaterMessage: write(
      () => 'add',
      ({ data }: Authorized & { data: LaterMessage }) => data,
    ),
    finishLaterMessage: write(({ id }: Authorized & { id: string | number }) => path`edit/${id}`),
    getLaterMessageList: read('getList', ({ pageNum = 1, pageSize = 10, status = 0 }: LaterPage) => ({
      pageNum,
      pageSize,
      status,
    })),
    getLaterCount: read('count'),
    handleAllLaterMessage: write(() => 'handleAll'),
  }
}
