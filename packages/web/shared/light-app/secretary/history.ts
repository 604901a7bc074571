import type { LightAppHost, SecretaryMessage } from '#common/hostedPages'
import { type Fields, numberIn, textOf } from '#common/json'
import { logger } from '#common/logger'
import { KWIMCache } from '#im/cache'
import { type WireMessage, ask } from '#im/client'
import type { MarkedMessage } from '#im/database'
import { toSecretaryMessages } from './messages'

interface PageRequest {
  roomId: string
  messageId: string
  size: number
  dateline: number
  direction: 'earlier' | 'later'
  sessionVersion?: number
}

/** The messages above `start`, up to `end`. */
interface Window {
  start: number
  end: number
}

/** The beginning of the conversation, as the app expects to hear of it. */
const isEnd = { isEnd: true }
const missing = new Error('not found')

/** What the local table lacks and the service has. */
class Missing extends Error {
  constructor(readonly window: Window) {
    super('not stored')
  }
}

/** So long the service may take to say how far a conversation has come; then what the client knows counts. */
const patience = 500

const conversationVersion = (roomId: string) =>
  new Promise<number | undefined>(done => {
    const digests = KWIMCache.getDigestManager()
    const known = () => digests.getConversation(roomId)?.sessionVersion || undefined
    const late = setTimeout(() => known() && done(known()), patience)
    function answer(version?: number) {
      clearTimeout(late)
      done(version)
    }
    digests.getDigestVersion({
      oppositeId: roomId,
      type: 'pubaccount',
      success: version => answer(version?.sessionVersion),
      error: () => answer(known()),
    })
  })

function windowOf({ direction, sessionVersion, size, roomId }: PageRequest): Window | undefined {
  if (!sessionVersion) return undefined
  if (direction === 'earlier') {
    const end = sessionVersion - 1
    if (end <= 0) throw isEnd
    return { start: Math.max(end - size, 0), end }
  }
  const latest = KWIMCache.getDigestManager().getConversation(roomId)?.sessionVersion ?? 0
  return { start: sessionVersion, end: Math.min(sessionVersion + size, latest) }
}

/** All of a window, or what to ask the service for. */
async function readWindow({ roomId, size: asked }: PageRequest, window: Window) {
  const size = window.end - window.start || asked
  const query = { id: roomId, startVersion: window.start, endVersion: window.end, size }
  const rows = await KWIMCache.database.message.getMessageList(query).catch(() => [])
  if (rows?.length !== size) throw new Missing(window)
  return rows
}

const endingAt = (end: number, size: number) => new Missing({ start: Math.max(end - size, 0), end })

/** How far the conversation had come with a message that is not stored here. */
async function versionAtService({ roomId, messageId }: PageRequest): Promise<number> {
  const address = KWIMCache.chat.getJIDUtil().buildPubAccountJID(roomId)
  const list = [{ chatId: address, packetIds: [messageId] }]
  const found = await ask(KWIMCache.chat.getUpdateMessages, { list }).catch(() => undefined)
  return found?.[address]?.[0]?.sessionVersion ?? 0
}

/** What came before a message, or before a time. */
async function readBefore(request: PageRequest): Promise<MarkedMessage[]> {
  const { roomId, messageId, dateline, size } = request
  const query = { id: roomId, size: size + 1, msgId: messageId, ts: dateline }
  let rows: MarkedMessage[]
  try {
    rows = await ask(KWIMCache.database.message.getMessageBySize, query)
  } catch (error) {
    logger.warn({ message: 'Sekretta消息本地获取失败', extra: { error } })
    const version =
      error === 'anchor sessionVersion not found' && messageId ? await versionAtService(request) : 0
    throw version > 0 ? endingAt(version, size) : error
  }
  const isAnchor = ({ id, ts }: MarkedMessage) => (messageId ? id === messageId : ts === dateline)
  const others = rows.filter(row => !isAnchor(row))
  if (others.length) return others
  const anchor = rows.find(isAnchor)
  if (!anchor) throw missing
  if (anchor.sessionVersion === 1) throw isEnd
  logger.warn({ message: 'Sekretta消息本地未获取完整数据', extra: { request } })
  throw anchor.sessionVersion ? endingAt(anchor.sessionVersion, size) : missing
}

async function readLocally(request: PageRequest): Promise<MarkedMessage[]> {
  const window = windowOf(request)
  if (window) return readWindow(request, window)
  if (request.direction === 'earlier' && request.dateline && request.roomId) return readBefore(request)
  throw missing
}

/** They are stored here, too. */
const fetchWindow = (id: string, { start, end }: Window, size: number) =>
  new Promise<WireMessage[]>((done, error) => {
    const range = { startVersion: start, endVersion: end, size }
    const success = (_history: unknown, items: WireMessage[]) => done(items)
    KWIMCache.chat.getHistoryMessage({ id, type: 'pubaccount', ...range, success, error })
  }).catch((error: unknown) => {
    logger.error({ message: 'Sekretta消息服务器数据获取失败', extra: { error } })
    throw error
  })

async function loadPage(request: PageRequest): Promise<SecretaryMessage[]> {
  const { roomId, size, messageId } = request
  const fetched = async (window: Window) =>
    toSecretaryMessages(await fetchWindow(roomId, window, size), 'server')
  let { sessionVersion } = request
  if (!sessionVersion && !messageId) {
    const current = await conversationVersion(roomId)
    if (current === undefined) return fetched({ start: 0, end: -1 })
    sessionVersion = current + 1
  }
  try {
    return await toSecretaryMessages(await readLocally({ ...request, sessionVersion }), 'local')
  } catch (failure) {
    if (failure instanceof Missing) return fetched(failure.window)
    throw failure
  }
}

/** A page of an assistant's conversation: from the local table when all of it is there, else from the service. */
export async function loadSecretaryMessages(data: Fields, _host?: LightAppHost): Promise<SecretaryMessage[]> {
  logger.info({ message: '监听到Sekretta查询消息事件', extra: { data } })
  return loadPage({
    roomId: textOf(data.roomId),
    messageId: textOf(data.messageId),
    size: numberIn(data.size) || 20,
    dateline: numberIn(data.dateline) ?? 0,
    direction: data.direction === 'later' ? 'later' : 'earlier',
    sessionVersion: numberIn(data.sessionVersion),
  })
}

export const loadSecretaryMessagesStartWithMessageId = (data: Fields) =>
  loadSecretaryMessages({ ...data, direction: 'later' })
