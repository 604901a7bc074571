import type { Clock } from '#common/clock'
import { invitationStates } from './invitations'
import { NotifyStore } from './notifyList'
import { notifyRequests } from './requests'
import { setStatusChange } from './statusChange'

export type { NotifyHandlers } from './invitations'
export type { StatusChange } from './statusChange'

/** The notifications of work and of alarms. */
export type NotifyCache = ReturnType<typeof createNotifyCache>

export const createNotifyCache = (clock: Clock) =>
  Object.assign(new NotifyStore(), invitationStates(clock), notifyRequests(), { setStatusChange })
