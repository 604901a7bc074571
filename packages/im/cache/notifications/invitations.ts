import type { Clock } from '#common/clock'
import { numberIn, textOf } from '#common/json'
import { LookupQueue } from '#im/client/requests/lookupQueue'
import { KWIMCache } from '../cache'
import { keyOf } from '../messages/sequence'
import { IMNotifyMessage } from './notifyMessage'

/** Asks what became of invitations. */
type InviteHandler = (query: {
  token?: string
  sign?: string
  /** JSON text of a list of ids. */
  sidList: string
  memberId: string
  success: (answer: Record<string, { pending: number }>) => void
}) => void

export interface NotifyHandlers {
  scheduleInvite: InviteHandler
  calendarShareInvite: InviteHandler
}

const invitationOf = ({ notify }: IMNotifyMessage) => notify?.srcData?.sid

/** Whether invitations to schedules and calendars were accepted. Those that arrive together are looked up together. */
export function invitationStates(clock: Clock) {
  const handler: Partial<NotifyHandlers> = {}
  const notifications = () => KWIMCache.getNotifyManager()

  const queue = (name: keyof NotifyHandlers) =>
    new LookupQueue<unknown>({
      clock,
      pause: 0,
      limit: Infinity,
      send: invitations =>
        handler[name]?.({
          token: KWIMCache.getZeqToken(),
          sign: KWIMCache.getZeqSign(),
          sidList: JSON.stringify([...invitations.values()]),
          memberId: KWIMCache.chat.getUserID(),
          success(answer) {
            for (const [businessKey, { pending }] of Object.entries(answer)) {
              sysPending({ businessKey }, pending)
            }
          },
        }),
    })

  const queues = {
    scheduleInvite: queue('scheduleInvite'),
    calendarShareInvite: queue('calendarShareInvite'),
  }

  const lookUp = (name: keyof NotifyHandlers) => (id: string) => {
    const notification = notifications().get(id)
    const invitation = notification && invitationOf(notification)
    if (handler[name] && invitation) queues[name].add(textOf(invitation), invitation)
  }

  const getPendingScheduleInvite = lookUp('scheduleInvite')
  const getPendingCalendarShareInvite = lookUp('calendarShareInvite')

  /** Notes how an invitation was answered. What is known already stays. */
  function sysPending({ businessKey }: { businessKey: string }, value: unknown): void {
    if (!businessKey) return
    const pending = numberIn(value) ?? 0
    for (const notification of notifications().getAll()) {
      const isKnown = notification.pending && notification.handlePending === 2
      if (!isKnown && textOf(invitationOf(notification)) === String(businessKey))
        settle(notification, pending)
    }
  }

  function settle(notification: IMNotifyMessage, pending: number): void {
    notification.pending = pending
    const id = keyOf(notification)
    const cached = KWIMCache.getMessageManager().get(id)
    const shown = cached instanceof IMNotifyMessage ? cached : notification
    if (!shown.notify) return
    if (shown.notify.pending !== pending) notifications().notifyUpdatePending({ id, pending })
    shown.notify.pending = pending
    shown.handlePending = 2
    KWIMCache.changed(shown)
  }

  return {
    handler,

    /** Handlers that are there already stay. */
    setHandler(handlers: Partial<NotifyHandlers>): void {
      const given = Object.entries(handlers).filter(([, handle]) => typeof handle === 'function')
      Object.assign(handler, Object.fromEntries(given))
    },

    sysPending,
    getPendingScheduleInvite,
    getPendingCalendarShareInvite,

    /** Looks up how an invitation was answered, unless that is known. */
    updatePendingCache(id: string): void {
      const notification = notifications().get(id)
      if (!notification?.notify || notification.handlePending === 2) return
      const { type_detail: kind } = notification.notify
      if (kind.startsWith('schedule_invite')) getPendingScheduleInvite(id)
      if (kind.startsWith('calendar_share_invite')) getPendingCalendarShareInvite(id)
    },
  }
}
