import { action } from './action'

export const workStatusActions = {
  /** Asks the service what these members are doing; without ids, everyone with a single chat in the list. */
  refreshWorkStatus: action<string[] | undefined>(),
}
