import type { Clock } from '#common/clock'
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
