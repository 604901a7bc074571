/** What the panels of the main page and the assistant's pages know of each other. */

/** What a panel shows. Tests on scenes look at their beginning, so some count as others, too. */
export const SCENE_PC_DIGEST_AI = 'tolva_pc_digest_ai'
export const SCENE_PC_DIGEST_AI_BATCH = 'tolva_pc_digest_ai_batch'
export const SCENE_PC_DIGEST_AI_SELF = 'tolva_pc_digest_ai_self'
export const SCENE_ROBOT_AI = 'robot_ai'

/** A window message between the two: as a rule a scene, a slash and a verb. */
export interface HostMessage {
  type: string
  data?: unknown
}

/** What the client knows and a page of the assistant needs. */
export interface AssistantSettings {
  /** Whose conversation it is. */
  userId?: string
  tenantId?: string
  /** Whose pages are the service's own: they may have the user's token, and give out code. */
  serviceHosts?: string[]
  resourceAccessToken?: string
  /** How the client around the page looks. */
  theme?: 'light' | 'dark'
  /** The accent of a tenant's own theme. */
  primaryColor?: string
  speechAppId?: string
  /** Where speech becomes text, and text speech. */
  speechHosts?: { iat: string; tts: string }
}

/** What a page starts with, each time that a document loads. */
export interface StartRecord {
  /** The service. */
  host: string
  vltAccessToken?: string
  /** Folder for downloaded packages. */
  cache: string
  language?: string
  settings?: AssistantSettings
  /** None for the plain assistant. */
  scene?: string
  /** The category of conversations to sum up. */
  id?: string
  digitalId?: string
  groupId?: string
  isAdmin?: number
  /** The first question. */
  msg?: string
  chatSource?: number
  chatSourceType?: number
  sysid?: string
  srcData?: unknown
  /** The service's app that stands for the plain assistant. */
  rid?: string
  /** In a developer's run: who gives out pages and cards in the service's place. */
  useLocalServer?: string
}
