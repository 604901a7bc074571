import type { KWIMChat } from './types'

/** The services of the client. Each lives in a folder of its own and reaches the others through this table. */
export interface ServiceManagers {}

/** Makes the managers. They register their hooks as they are made, and the hooks run in this order. */
export function createManagers(_chat: KWIMChat): ServiceManagers {
  return {}
}
