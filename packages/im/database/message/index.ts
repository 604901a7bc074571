import type { DatabaseTools } from '../host'
import { cleanup } from './cleanup'
import { largeTexts } from './largeTexts'
import { messageCount } from './messageCount'
import { reading } from './reading'
import { searching } from './searching'
import { storing } from './storing'

export type * from './records'
export type { SearchConditions, SearchPage } from './searching'

/** Chat messages and what belongs to them. */
export function message(tools: DatabaseTools) {
  const count = messageCount(tools)
  const cleaner = cleanup(tools, count)
  const contents = largeTexts(tools)
  return {
    ...storing(tools, count, cleaner, contents),
    ...reading(tools),
    ...searching(tools),
    deleteMessages: cleaner.deleteMessages,
    messageContentDownloader: contents.messageContentDownloader,
    completeTexts: contents.completeStored,
  }
}
