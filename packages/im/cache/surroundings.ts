import type { Lull } from '#common/betweenKeys'
import type { Clock } from '#common/clock'
import type { Idle } from '#common/idle'
import type { KeptRecords } from '#common/keptRecords'
import type { PageStorage } from '#common/storage'
import type { KWIMChat } from '#im/client'
import type { DBManager } from '#im/database'
import type { ChangeHooks } from './changes'
import type { CachePictures } from './config/pictures'

/** What the cache stands on. The page's composition puts it together. */
export interface CacheSurroundings {
  chat: KWIMChat
  database: DBManager
  clock: Clock
  idle: Idle
  /** When the page draws what a flood has changed; at once when absent. */
  lull?: Lull
  storage: Pick<PageStorage, 'get' | 'set' | 'remove'>
  /** Where messages lie that have not left yet. */
  kept: KeptRecords
  /** How the page learns that something on the screen has changed. */
  page: ChangeHooks
  pictures?: Partial<CachePictures>
}
