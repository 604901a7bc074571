import type { Callbacks, ChatType, ParsedMessage } from '#im/client'
import type { DigestVersions, RecentDigests } from '#im/client/digestManager'
import type { Digest } from '../types'

/** A label by which groups are listed. */
export interface GroupLabel {
  id: string
  categoryCode: string
  [field: string]: unknown
}

export interface CommonSecretary {
  staffId: string
}

export interface AgentRobotEntry {
  name?: string
  spellName?: string
  initial?: string
  [field: string]: unknown
}

export interface RemovedDigest {
  id: string
  type?: string
  removed?: Digest
  /** What to show instead. */
  target?: Digest
}

/** What the service knows of a conversation. */
export interface VersionSummary {
  id: string
  type: ChatType | string
  sessionVersion: number
  readedVersion: number
}

export type DigestVersion = DigestVersions[string]

export interface DigestStart {
  localLoaded?: () => void
  todoLoaded?: () => void
  /** The whole list is there. */
  allDigestLoaded?: () => void
  /** The service's changes, and the ids of the conversations that they brought. */
  remoteLoaded?: (changes: RecentDigests, ids: string[]) => void
  urgentLoaded?: (urgent: object) => void
  error?: Callbacks['error']
}

/** Fills the list at every sign-in. */
export interface DigestLoading {
  initCache(options?: DigestStart): Promise<void>
  /**
   * Fills it from the stored rows alone. Resolves with the `count` of the first ones; `others` resolves when all are
   * there, and is missing when nothing could be read.
   */
  showStored(): Promise<{ count: number; others?: Promise<void> }>
  getRemote(
    options: Pick<DigestStart, 'urgentLoaded' | 'error'> & {
      timeStamp?: number
      /** Leaves out the messages that are missing. */
      noOffline?: boolean
      success?: (changes: RecentDigests, ids: string[]) => void
    },
  ): void
  getRemoteTodo(options?: Callbacks<Digest | undefined>): void
  /** Conversation → the newest of its unread urgent messages. */
  getUrgentVersions(): Promise<Record<string, number>>
  getLocalDigest(id: string): Promise<void>
  /** `stays`: other messages may be with the service alone, and the conversation stays without one. */
  getLocalDigestByVisibles(id: string, stays?: boolean): Promise<void>
}

/** Keeps the stored messages in step with the service. */
export interface DigestSync {
  /** `removed` says that the newest message was deleted. The callback gets the newest message, or nothing. */
  offlineMessages(
    summary: VersionSummary,
    removed?: number | boolean,
    callback?: (newest?: ParsedMessage) => void,
  ): Promise<void>
  getDigestVersion(
    options: { oppositeId: string; type: ChatType | string } & Callbacks<DigestVersion | undefined>,
  ): void
  checkloclaDigestIsNeedUpdate(options: { remoteExistDigestIds?: string[] }): Promise<void>
  getVersionsByBatch(options: {
    localDigestIds?: string[]
  }): Promise<{ versions: DigestVersions; requestError: boolean } | undefined>
  requestDigestVisible(options: {
    list: { chatId: string; startVersion: number; endVersion: number }[]
  }): void
}
