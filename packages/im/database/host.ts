import type { DatabaseCalls } from '#constant/databaseCalls'
import type { DbClient } from './dbClient'
import type { Manager } from './manager'

/** What the page hands in when it connects the database. */
export interface DatabaseHost {
  /** The page bridge's `invoke`; it sends in the turn of the call, so statements keep the order of their calls. */
  invoke<Channel extends keyof DatabaseCalls>(
    channel: Channel,
    ...args: Parameters<DatabaseCalls[Channel]>
  ): ReturnType<DatabaseCalls[Channel]>
  clock: Clock
  logger: Record<'info' | 'warn' | 'error', (message: string, ...details: unknown[]) => void>
  /** The signed-in member's id. */
  getUserID(): string
  spelling: {
    /** The first letters of a name's syllables. */
    getInitial(name: string): string
    /** The whole phonetic transcription of a name. */
    getIntegrated(name: string): string
  }
}

export interface Clock {
  now(): number
  setTimeout(run: () => void, delay: number): unknown
  clearTimeout(timer: unknown): void
}

/** What every data family is made from. */
export interface DatabaseTools extends DatabaseHost {
  dbClient: DbClient
  manager: Manager
}
