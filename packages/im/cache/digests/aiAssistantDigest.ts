import { numberIn, textOf } from '#common/json'
import { KWIMCache } from '../cache'
import type { IMDigitalAiAssistant } from '../profiles/assistants'
import type { AssistantUpdate, DigestUpdate } from '../types'
import { DigestEntry } from './entry'

/** Later than any message: a pinned assistant leads the list. */
const FIRST = Number.MAX_SAFE_INTEGER

/** The conversation with a tenant's digital assistant. */
export class IMAiAssistantDigest extends DigestEntry {
  declare from?: IMDigitalAiAssistant
  spaceId?: string
  tenantId?: string
  spaceName?: string

  build(update: DigestUpdate): void {
    this.unreadNum = numberIn(update.unreadNum) ?? this.unreadNum
    this.type = (update.type || this.type) as this['type']
    this.id = update.id || this.id
    this.digest = textOf(update.plainContent) || textOf(update.digest) || this.digest
    this.dateline = update.dateline || this.dateline
    this.sysInfo(update)
    this.sortTime = this.from?.stick ? FIRST : this.dateline
    KWIMCache.changed(this)
  }

  /** The same update describes the assistant, whose type is another one. */
  sysInfo({ type: _type, ...update }: DigestUpdate): void {
    if (!update.id) return
    const assistant = KWIMCache.getAssistantManager().updateCache({
      ...(update as AssistantUpdate),
      isDigitalAiAssistant: true,
    }) as IMDigitalAiAssistant | undefined
    const isNew = !this.from
    this.from = assistant
    if (isNew && assistant?.spaceInfo.spaceId) Object.assign(this, assistant.spaceInfo)
  }
}
