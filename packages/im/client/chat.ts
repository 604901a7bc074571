import { KWIMManager } from './client'
import type { IMSurroundings, KWIMChat as Chat } from './types'

export type KWIMChat = Chat

/** The page's own client, from `connectChat` on. */
export let KWIMChat: KWIMManager

/** Called once by the page's entry, before its first view. */
export function connectChat(surroundings: IMSurroundings) {
  KWIMChat = new KWIMManager(surroundings)
  return KWIMChat
}
