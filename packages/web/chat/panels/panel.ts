import { type Component, defineAsyncComponent } from 'vue'
import type { PageEvents } from '#common/pageEvents'
import type { Peer } from '#im/cache'
import type { GroupRobot } from '#web/message/writing/records'
import type { Unread } from './assistant/summaries'

/** The chat beside which the panels open. */
export interface PanelChat {
  id: string
  type: string
  entity?: Peer
  entityType?: 1 | 2
  canSendMsg: boolean
  /** The group's, with the entry that leads to where they are added. */
  aiRobotList?: GroupRobot[]
  unread?: Unread
}

/** Buttons of the chat's header; everything else that opens a panel is an event of the bus. */
type Button = 'showSettings' | 'showChatRecord' | 'showFileRecord'
export type PanelRequest = Button | keyof PageEvents
export type RequestValues<Request extends PanelRequest> = Request extends keyof PageEvents
  ? PageEvents[Request]
  : []

interface PanelRow<Values extends unknown[]> {
  load: () => Promise<{ default: Component }>
  /** Its properties. It emits `close` to be closed. */
  props: (chat: PanelChat, ...values: Values) => Record<string, unknown>
  /** Requests that do not concern the panel change nothing. */
  concerns?: (chat: PanelChat, ...values: Values) => boolean
  /** Whether the panel is open after a request; always, unless it says otherwise. What others hide is not open. */
  staysOpen?: (wasOpen: boolean, ...values: Values) => boolean
  /** Requests for other panels that close this one. */
  makesRoomFor?: PanelRequest[]
  /** A second request begins anew, rather than give the open panel other properties. */
  beginsAnew?: boolean | ((before: Values, now: Values) => boolean)
  /** It has nothing to do with the chat, and stays when another one is opened. */
  outlivesChat?: boolean
  /** What is reported of each request for it. */
  usage?: string
  /** 360 pixels, unless it says otherwise. */
  width?: (...values: Values) => number | string | undefined
}

export interface Panel extends Omit<PanelRow<unknown[]>, 'load'> {
  request: PanelRequest
  view: Component
}

/** What the event or the button of that name opens. */
export function panel<Request extends PanelRequest>(
  request: Request,
  { load, ...row }: PanelRow<RequestValues<Request>>,
): Panel {
  return { request, view: defineAsyncComponent(load), ...row } as unknown as Panel
}
