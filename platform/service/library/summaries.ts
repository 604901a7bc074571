import { isFields } from '../http/call'
import type { Chat, StoredMessage } from '../im/chats'
import type { Files } from '../im/files'
import type { Messenger } from '../im/messenger'
import { splitName } from './entries'
import type { Library } from './library'

const fileMessage = 4
/** In characters. */
const longest = 120

/** What is text without a program that reads it. */
export const readableTypes = ['txt', 'md', 'csv']

const readJson = (text: unknown) => {
  const value: unknown = typeof text === 'string' && text.startsWith('{') ? JSON.parse(text) : text
  return isFields(value) ? value : {}
}

/** The assistant of a large group says of each text file in it how it begins. */
export class Summaries {
  constructor(
    private readonly messenger: Messenger,
    private readonly library: Library,
    private readonly files: Files,
  ) {
    messenger.onGroupMessage.push((chat, message) => this.hear(chat, message))
  }

  /** Empty for what it cannot read. */
  of(fid: string): string {
    const file = this.files.get(this.library.entries.get(fid)?.file ?? fid)
    if (!file || !readableTypes.includes(splitName(file.name).fileExt.toLowerCase())) return ''
    const words = file.data
      .toString('utf8')
      .replace(/^[#>*-]+ /gm, '')
      .replace(/\s+/g, ' ')
      .trim()
    return words.length > longest ? `${words.slice(0, longest)}…` : words
  }

  private hear(chat: Chat, { contentType, content, sender }: StoredMessage) {
    const { superFlag, hasNoSummaries } = this.messenger.groups.get(chat.peer)?.settings ?? {}
    if (contentType !== fileMessage || !superFlag || hasNoSummaries) return
    const fid = String(readJson(readJson(content).content).fid)
    const summary = this.of(fid)
    if (!summary) return
    const attributes = { fid, summary }
    const members = this.messenger.groups.memberIds(chat.peer)
    this.messenger.push(members, { category: 'library_summary', from: sender, group: chat.peer, attributes })
  }
}
