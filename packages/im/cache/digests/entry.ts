import type { AnyMessage, DigestType, Peer } from '../types'
import type { IMFoldDigest } from './foldDigest'

/** What every row of the conversation list has. Lists are ordered by `sortTime`, the newest first. */
export abstract class DigestEntry {
  id = ''
  type: DigestType | '' = ''
  /** The preview. */
  digest = ''
  /** A tag in brackets before it. */
  highlight = ''
  unreadNum = 0
  dateline = 0
  sortTime = 0
  /** The other side; notification accounts have none. */
  from?: Peer | TodoCentre
  /** The newest message, to-do or notification. */
  message?: AnyMessage
  /** The fold that holds the entry. */
  parent?: IMFoldDigest
}

/** What the to-do entry shows in the place of a conversation's other side. */
export interface TodoCentre {
  name: string
  photo: string
  loadedInfo: true
  mute?: boolean
  stick?: boolean
  getPhotoUrl(): string
}
