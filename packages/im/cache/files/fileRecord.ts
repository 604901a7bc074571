import { storageKeys } from '#common/storage'
import { KWIMCache } from '../cache'
import type { IMRoster } from '../rosters/roster'
import type { FileUpdate, Peer } from '../types'

/** Whether the user may edit documents online. The page keeps it. */
export const mayEditOnline = (): boolean => String(KWIMCache.storage.get(storageKeys.editRight)) === 'true'

/** A file that was shared in a conversation, by the id of its message. */
export class IMFileRecord {
  id = ''
  name = ''
  size = 0
  type = ''
  from: unknown = 0
  dateline = 0
  path = ''
  /** What the file is downloaded by. */
  attachId = ''
  fid = ''
  creator = ''
  /** Where a copy lies on this computer. */
  location?: string
  fileDigest?: string
  fileSysVersion = 1
  fileEdit = false
  /** Who shared it. */
  creater?: IMRoster
  /** The conversation. */
  opposite?: Peer

  /** Takes over what the update knows. Version and right to edit are always those of the update. */
  build(update: FileUpdate): void {
    this.id ||= update.id || update.packetId || ''
    this.name = update.name || update.fileName || this.name || this.id
    this.size = update.size || update.fileSize || this.size
    this.type = update.type || update.suffix || this.type || this.readType()
    this.from = update.from || this.from
    this.dateline = update.dateline || update.ts || this.dateline
    this.path = this.attachId = update.path || update.attachId || this.path
    this.fid = update.fid || this.fid
    this.location = update.location || this.location
    this.fileDigest = update.fileDigest || this.fileDigest
    this.fileSysVersion = update.fileSysVersion || 1
    this.fileEdit = update.fileEdit ?? mayEditOnline()
    if (!update.creator) return
    this.creator = update.creator
    this.creater = KWIMCache.getRosterManager().updateCache({ id: update.creator })
  }

  private readType(): string {
    this.name = this.name.trim()
    return /^.+\.(\w+)$/s.exec(this.name)?.[1] ?? ''
  }
}
