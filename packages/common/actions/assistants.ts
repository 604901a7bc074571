import { action } from './action'

export const assistantsActions = {
  /** The tenant's assistants. Nothing when the request was left out or failed. */
  refreshSecretaryList: action<{ force?: boolean } | undefined, unknown[] | Error | undefined>(),
  refreshRobotList: action<{ force?: boolean } | undefined, unknown>(),
}
