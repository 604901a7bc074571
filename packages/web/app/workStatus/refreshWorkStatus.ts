import { notBuiltWork } from '#common/notBuilt'

/** Asks the service what these members are doing; without ids, everyone with a single chat in the list. */
export const refreshWorkStatus = (_memberIds?: string[]): Promise<void> => notBuiltWork('refreshWorkStatus')
