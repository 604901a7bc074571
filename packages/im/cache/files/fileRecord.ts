import type { IMRoster } from '../rosters/roster'
import type { FileUpdate, Peer } from '../types'

/** A file that was shared in a conversation, by the id of its message. */
export class IMFileRecord {
  id = ''
  name = ''
  size = 0
  type = ''
  from: unknown = 0
  dateline = 0
  path = ''
  attachId = ''
  fid = ''
  creator = ''
  /** Where a copy lies on this computer. */
  location?: string
  fileDigest?: string
  fileSysVersion = 1
  fileEdit = false
  creater?: IMRoster
  /** The conversation. */
  opposite?: Peer

  build(update: FileUpdate): void {
    Object.assign(this, update)
  }
}
