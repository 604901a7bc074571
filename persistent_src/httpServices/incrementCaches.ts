import { action, named } from '#common/actions/action'
import type { CenterReply, NotifyRecord, TodoRecord } from './messageCenterRecords'
import type { ServiceError } from './serviceError'

export interface Pull {
  userId?: string
  /** As long as this says so, a service that is away is asked again. */
  isWanted?: () => boolean
}

/**
 * Pulls that remember in the local database how far they came. They live with the feature that shows their
 * records, behind this room: the page's composition file names their owner (`ownedBy`), and the first call
 * loads them.
 */
export const todoCenterCache = named({
  getTodoIncrease: action<
    Pull,
    CenterReply<{ clearAll?: boolean; data?: TodoRecord[]; nextTs?: number }> | ServiceError
  >(),
  categoryInitiate: action<{ userId?: string }>(),
})

export const notifyCenterCache = named({
  /** Nothing after a failed request. */
  notifyIncrease: action<
    Pull & { notifyType: 'NOTIFY' | 'ALARM'; room: 'notify_app' | 'notify_alarm' },
    { data?: NotifyRecord[]; nextTs?: number } | undefined
  >(),
})
