import type { Clock } from '#common/clock'
import type { UserInfo } from '#common/userInfo'
import type { plainHttp } from '#http'
import type { Invoke } from '#preload/signatures'
import type { DbClient } from './dbClient'
import type { Manager } from './manager'

/** What the page hands in when it connects the database. */
export interface DatabaseHost {
  /** The page bridge's `invoke`. Statements run in the order in which it is called. */
  invoke: Invoke
  clock: Clock
  /** The signed-in member's id. */
  getUserID(): string
  getLogonUser(): UserInfo | undefined
  /** Tells the cached group how many robots it has. */
  updateCachedGroup?(change: { id: string; robotNum: number }): void
  /** A member's id as it stands before the domain of an address. */
  getNode(memberId: string): string
  /** Where a stored file is downloaded. */
  getFileUrl(path: string): string | undefined
  /** Fetches the texts that were too long for a message. It must not send the IM token: they may lie anywhere. */
  http: Pick<typeof plainHttp, 'get'>
  spelling: {
    /** The first letters of a name's syllables. */
    getInitial(name: string): string
    /** The whole phonetic transcription of a name. */
    getIntegrated(name: string): string
  }
}

/** What every data family is made from. */
export interface DatabaseTools extends DatabaseHost {
  dbClient: DbClient
  manager: Manager
}
