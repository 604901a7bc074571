import { errorText } from '#constant/errorText'
import { CHAT_TYPE } from '../constants'
import { path } from '../requests/imService'
import { LookupQueue, answerAll } from '../requests/lookupQueue'
import { operation } from '../requests/operation'
import type { Callbacks, KWIMChat, ParsedMessage, WireMessage } from '../types'
import { type Credentials, messageCenter } from './access'

const PAUSE = 1000

interface Notifications extends Credentials {
  /** Alert notifications in place of work notifications. */
  alarm?: boolean
}

interface NotificationStatus extends Notifications {
  /** All notifications, when there are none. */
  notifyIds?: string | string[]
  status?: string
}

interface HistoryPage extends Notifications {
  withUnreadCount?: boolean
  start?: number
  size?: number
}

interface StartUp extends Credentials {
  todoTs?: number
  notifyTs?: number
  alarmTs?: number
  [field: string]: unknown
}

interface WireNotification {
  notifyId?: string
  status?: string
  tenantId?: string
  /** The message that brought the notification. */
  history?: WireMessage
  [field: string]: unknown
}

/** A notification: the message that brought it, or what the service says of it. */
export type LoadedNotification = (ParsedMessage | Record<string, unknown>) & {
  status?: string
  notifyId?: string
  tenant_id?: string
  content?: unknown
}

export interface NotificationHistory {
  list?: (LoadedNotification | null)[]
  unread?: number
  [field: string]: unknown
}

interface WireHistory {
  list?: (WireNotification | null)[]
  data?: (WireNotification | null)[]
}

interface Lookup extends Callbacks<LoadedNotification | undefined>, Credentials {}

/** Work notifications and alert notifications. */
export function createNotifyManager(chat: KWIMChat) {
  const { get, post, credentials } = messageCenter(chat)
  const { clock } = chat.surroundings

  const noticeUrl = (alarm: boolean | undefined, rest: string) =>
    `${chat.getServletPath().REST_V1_NOTIFY}${alarm ? 'alarm/' : ''}status/${rest}`

  /** The user's own folder; before the login there is none. */
  const webPath = () => (chat.getUserID() ? path`web/${chat.getUserID()}` : 'web')

  const parse = (message: WireMessage) =>
    chat.managers.message.parseMessageBody(message, CHAT_TYPE.PUB_ACCOUNT)

  function readNotification(notification: WireNotification): LoadedNotification {
    const { history, status } = notification
    const read = history ? { ...parse(history) } : notification
    return status ? { ...read, status } : read
  }

  function readHistoric(notification: WireNotification): LoadedNotification {
    const read: LoadedNotification = { ...readNotification(notification), tenant_id: notification.tenantId }
    if (notification.history) read.content = (read as ParsedMessage).data?.content
    return read
  }

  const entriesOf = ({ list, data }: WireHistory) => list ?? data ?? []

  const history = <Options extends HistoryPage>(pathOf: (options: Options) => string) =>
    operation(async (options: Options): Promise<NotificationHistory> => {
      const { alarm, withUnreadCount = true, start: offset = 0, size: limit = 0 } = options
      const query = { ...credentials(options), withUnreadCount, offset, limit }
      const answer = await get<WireHistory>(noticeUrl(alarm, pathOf(options)), query)
      return {
        ...answer,
        list: entriesOf(answer).map(notification => notification && readHistoric(notification)),
      }
    })

  /** Asks for all notifications that wait, as the first user among them who is known by more than the IM token. */
  async function send(source: string, lookups: Map<string, Lookup>) {
    const report = (message: string) => (err: unknown) => chat.log(message, 0, err)
    const known = [...lookups.values()].find(({ accessToken, sessionId }) => accessToken || sessionId)
    const query = { ...credentials(known ?? {}), notifyIds: [...lookups.keys()].join(',') }
    try {
      const url = noticeUrl(source.endsWith('alarm'), `${webPath()}/notify`)
      const answer = await get<WireHistory>(url, query)
      const notifications = new Map(
        entriesOf(answer).flatMap(notification =>
          notification?.notifyId
            ? [
                [
                  notification.notifyId,
                  { ...readNotification(notification), notifyId: notification.notifyId },
                ],
              ]
            : [],
        ),
      )
      answerAll(
        lookups,
        ({ success }, id) => success?.(notifications.get(id)),
        report('SuccessHandleBatchNotifysError.'),
      )
    } catch (reason) {
      answerAll(lookups, ({ error }) => error?.(errorText(reason)), report('ErrorHandleBatchNotifysError.'))
    }
  }

  const queues = new Map<string, LookupQueue<Lookup>>()

  function queueOf(source: string) {
    const known = queues.get(source)
    if (known) return known
    const limit = chat.getConfig().BETCH_MAXLIMIT.NOTIFY
    const queue = new LookupQueue<Lookup>({
      clock,
      pause: PAUSE,
      limit,
      send: lookups => send(source, lookups),
    })
    queues.set(source, queue)
    return queue
  }

  return {
    notifyBatchStatus: operation(({ alarm, notifyIds = [], status, ...user }: NotificationStatus) => {
      const ids = [notifyIds].flat().join(',')
      const change = status === 'unread' ? 'unread' : 'read'
      const url = noticeUrl(alarm, ids ? change : 'batch/all/read')
      const headers = { 'Content-Type': 'multipart/form-data' }
      return post<Record<string, unknown>>(url, credentials(user), ids ? { notifyIds: ids } : {}, headers)
    }),
    getNotifyUnread: operation(({ alarm, ...user }: Notifications) =>
      get<{ unread?: number }>(noticeUrl(alarm, 'unread'), credentials(user)),
    ),
    getNotifyHistoryByVersion: history(
      ({ startVersion = 0, endVersion = 0 }: HistoryPage & { startVersion?: number; endVersion?: number }) =>
        `history/version/${startVersion}/${endVersion}`,
    ),
    getNotifyHistoryByTs: history(({ status, ts = 0 }: HistoryPage & { status?: string; ts?: number }) =>
      [webPath(), status === 'unread' ? 'unread' : 'read', 'before', ts].join('/'),
    ),
    getNotifyHistoryRecently: history(() => 'history/timestamp/recently'),
    /** What is new in to-dos and notifications of both kinds. The service gets the whole record. */
    getAllNotifyHistoryRecently: operation((options: StartUp) => {
      const { todoTs, notifyTs, alarmTs } = options
      return post<Record<string, unknown>>(
        chat.getServletPath().REST_V1_ALL_NOTIFY,
        credentials(options),
        // functions, as the callbacks are, have no place in JSON
        {
          ...options,
          action: 'startup',
          memberId: chat.getUserID(),
          business_sync: {
            todo_center: { ts: todoTs || 0 },
            work_notify: { his: notifyTs || -1, ts: notifyTs },
            alarm_notify: { his: alarmTs || -1, ts: alarmTs },
          },
        },
      )
    }),
    /** One notification. A second lookup of one that is waited for already is dropped. */
    getBatchNotifys({ notifyId, from, ...lookup }: { notifyId: string; from?: string } & Lookup): void {
      if (notifyId) queueOf(from || 'default').add(notifyId, lookup)
      else lookup.error?.()
    },
  }
}

export type NotifyManager = ReturnType<typeof createNotifyManager>
