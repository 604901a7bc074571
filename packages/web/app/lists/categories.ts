import { notBuiltWork } from '#common/notBuilt'

/** Loads the categories of the conversation list. */
export const initMsgCagegoryGroup = (): Promise<void> => notBuiltWork('initMsgCagegoryGroup')
