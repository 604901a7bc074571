import { notBuiltWork } from '#common/notBuilt'

/** Does what a link or another program asked for, and forgets it. */
export const dispatchCallParams = async (params: Record<string, unknown> | null): Promise<void> =>
  params ? notBuiltWork('dispatchCallParams') : undefined
