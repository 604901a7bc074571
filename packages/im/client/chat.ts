import { KWIMManager } from './client'
import type { ServiceOperations } from './managers'
import type { IMSurroundings } from './types'

/** The client with every operation of its services. */
export type KWIMChat = KWIMManager & ServiceOperations

/** The page's own client, from `connectChat` on. */
export let KWIMChat: KWIMChat

export function createChat(surroundings: IMSurroundings): KWIMChat {
  const client = new KWIMManager(surroundings)
  return Object.assign(client, ...Object.values(client.managers)) as KWIMChat
}

/** Called once by the page's entry, before its first view. */
export function connectChat(surroundings: IMSurroundings) {
  KWIMChat = createChat(surroundings)
  return KWIMChat
}
