import { notBuiltWork } from '#common/notBuilt'
import { type Push } from '#im/client'

/** Whether the user may use the copilot; with it come the tenant's copilot entries. */
export const getCopilotPermission = (): Promise<void> => notBuiltWork('getCopilotPermission')

/** Takes the copilot entries of the space that the user leaves out of the list. */
export const removeAssistant = (): Promise<void> => notBuiltWork('removeAssistant')

/** Looks for new secretaries now, and from then on at intervals. */
export const tryToGetSecretaryList = (_reason: number): Promise<void> => notBuiltWork('tryToGetSecretaryList')

/** Something happened in the copilot, here or on another device. */
export const processCopilotData = (_push: Push): Promise<void> => notBuiltWork('processCopilotData')

export const loadTenantAiAssistants = (): Promise<void> => notBuiltWork('loadTenantAiAssistants')

/** The tenant's assistants. Nothing when the request was left out or failed. */
export const refreshSecretaryList = (_options?: { force?: boolean }): Promise<unknown[] | undefined> =>
  notBuiltWork('refreshSecretaryList')

export const refreshRobotList = (_options?: { force?: boolean }): Promise<unknown> =>
  notBuiltWork('refreshRobotList')
