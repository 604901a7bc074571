import { work } from './action'

export const assistantsActions = {
  /** The tenant's assistants. Nothing when the request was left out or failed. */
  refreshSecretaryList: work<{ force?: boolean } | undefined, unknown[] | undefined>(),
  refreshRobotList: work<{ force?: boolean } | undefined, unknown>(),
}
