import { decodeEntities } from '#common/text'
import type { WorkStatus } from '../types'

/** The service keeps some signs as character references. */
export const readWorkStatus = (status: WorkStatus): WorkStatus =>
  status.description ? { ...status, description: decodeEntities(status.description) } : status
