import { notBuiltWork } from '#common/notBuilt'

/** Loads what the services know of these groups; without ids, of every group in the list. */
export const getGroupInfoByImGroupId = (_ids?: string[]): Promise<void> =>
  notBuiltWork('getGroupInfoByImGroupId')
