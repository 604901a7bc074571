import { notBuiltWork } from '#common/notBuilt'

/** Loads what the tenant allows its members; resolves when the page goes by it. */
export const loadTenantSettings = (): Promise<void> => notBuiltWork('loadTenantSettings')
