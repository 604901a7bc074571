import type { Fields } from '#common/json'
import { type AnswerItem, type DigitalRobot, SystemRobot } from './types'

/** A digest screen's memory: what it has shown, for whom and of what. */
export interface DigestState {
  sourceType?: 'today' | 'unread'
  /** The last record of the panel; its category's id goes back with each request. */
  baseInfo?: Fields
  msgList?: readonly AnswerItem[]
  historyDigest?: Record<string, unknown>
  sessionScope?: Record<string, unknown>
  isLoading?: boolean
}

/** What screens, cards and downloaded cards share. One for each page. */
export interface Shared {
  /** By an entry's id, what its card shows to developers. */
  debugData: Record<string, unknown>
  extendAttribute: { keep: Record<string, unknown>; once: Record<string, unknown> }
  robot: DigitalRobot
  /** By what the service knows the present talk. */
  chatId: string
  /** Tells the present talk from those before it. */
  talk: string
  /** By what the service knows each talk of this page. */
  chats: Record<string, string>
  /** A downloaded card that takes the next question, and what it gets. */
  __keepNext?: string
  __keepNextData?: unknown
  /** The last downloaded card. */
  __lastRID?: string
  /** Where the chosen robot's tenant lives. */
  tmptg?: string
  digestData?: DigestState
  /** Developers see what cards are made of. */
  showData?: boolean
  needReboot?: string
  /** Components that downloaded cards take from here. */
  cards: Record<string, unknown>
  /** Begins the names of libraries that are loaded already. */
  NS: string
  /** What cards have to say to one another, by the event's name. */
  __events: Record<string, ((...values: unknown[]) => void)[]>
  /** By its folder, what makes a downloaded card. It gets the folder's address. */
  SystemImportMap: Record<string, (address: string) => object>
}

const fresh = (): Shared => ({
  debugData: {},
  extendAttribute: { keep: {}, once: {} },
  robot: SystemRobot,
  chatId: '1',
  talk: '',
  chats: {},
  cards: {},
  NS: 'vpa/',
  __events: {},
  SystemImportMap: {},
})

export const __shared: Shared = fresh()

export function resetShared() {
  for (const name of Object.keys(__shared)) Reflect.deleteProperty(__shared, name)
  Object.assign(__shared, fresh())
}
