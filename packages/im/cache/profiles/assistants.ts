/*
 * Keeps the chat with oneself and the digital assistants of tenants in one list, and finds them by
 * a piece of a name, spelling or label. Updates come in through updateCache, which picks the class
 * when an id is first seen; later ones go to the object already there, whatever flag they carry,
 * so references to it stay good. The objects merge an update into themselves inside changeRecord,
 * and most of what it leaves out stays as it was.
 */
import { flagIn } from '#common/json'
import { lang } from '#common/language'
import { BaseList } from '#im/client'
import { KWIMCache } from '../cache'
import { changeRecord } from '../changes'
import { spellUtil } from '../spelling'
import type { AssistantUpdate } from '../types'

/** The chat with oneself. Its id is the user's own. */
export class IMFileAssistant {
  id = ''
  name = KWIMCache.getConfig().FILE_ASSISTANT.name
  photo = KWIMCache.getConfig().FILE_ASSISTANT.photo
  /** In every language it is found by its Chinese name. */
  initial = spellUtil.getInitial(this.name)
  integrated = spellUtil.getIntegrated(this.name)
  mute = false
  stick = false

  build(update: AssistantUpdate): void {
    changeRecord(this, () => {
      this.id ||= update.id ?? ''
      // The spellings are not made again here: a translated name leaves those of the Chinese one
      // in place.
      this.name = update.name || this.name
      this.mute = flagIn(update.mute) ?? this.mute
      this.stick = flagIn(update.stick) ?? this.stick
    })
  }

  getPhotoUrl(): string {
    return this.photo
  }
}

/** The space that an assistant belongs to. */
export interface AssistantSpace {
  spaceId?: string
  tenantId?: string
  spaceName?: string
}

/** A digital assistant of a tenant. */
export class IMDigitalAiAssistant {
  readonly type = 'digitalAiAssistant'
  id = ''
  name = KWIMCache.getConfig().DIGITAL_AI_ASSISTANT.name
  /** What it was called at first. */
  defaultName?: string
  photo = KWIMCache.getConfig().DIGITAL_AI_ASSISTANT.photo
  initial = ''
  integrated = ''
  labelName?: string
  labelVersion?: string
  mute = false
  stick = false
  spaceInfo: AssistantSpace = {}

  build(update: AssistantUpdate): void {
    changeRecord(this, () => {
      this.id = update.id || this.id
      this.name = update.name || this.name
      // The first default name stays however often the name changes, so a search for it still
      // works.
      this.defaultName ??= update.defaultName
      this.initial = spellUtil.getInitial(this.name)
      this.integrated = spellUtil.getIntegrated(this.name)
      this.photo = update.avatar || update.photo || this.photo
      // Unlike the name, a label can become an empty string: just null and undefined keep the old
      // one.
      this.labelName = update.labels?.name ?? this.labelName
      this.labelVersion = update.labels?.version ?? this.labelVersion
      this.mute = flagIn(update.mute) ?? this.mute
      this.stick = flagIn(update.stick) ?? this.stick
      // Taken over whole, not merged: an update with nothing but a spaceId drops the tenantId and
      // spaceName known before.
      this.spaceInfo = update.spaceInfo ?? this.spaceInfo
    })
  }

  getPhotoUrl(): string {
    return this.photo
  }
}

export type Assistant = IMFileAssistant | IMDigitalAiAssistant

const spellings = ['name', 'initial', 'integrated', 'labelName', 'defaultName'] as const

/** The chat with oneself and the digital assistants, by their ids. */
export class AssistantCache extends BaseList<Assistant> {
  initCache(): void {
    const { name } = KWIMCache.getConfig().FILE_ASSISTANT
    this.updateCache({ id: KWIMCache.chat.getUserID(), name: lang(name) })
  }

  updateCache(update: AssistantUpdate): Assistant | undefined {
    const { id, isDigitalAiAssistant } = update
    if (!id) return
    const known = this.get(id)
    const assistant = known ?? (isDigitalAiAssistant ? new IMDigitalAiAssistant() : new IMFileAssistant())
    assistant.build(update)
    if (known) return known
    KWIMCache.changedList(this)
    return this.set(id, assistant)
  }

  queryAssistants(keyword: string): Assistant[] {
    // Every string includes the empty one, so without this line an empty keyword would find the
    // whole list.
    if (!keyword) return []
    return this.filter((assistant: Partial<IMDigitalAiAssistant>) =>
      spellings.some(field => assistant[field]?.includes(keyword)),
    )
  }

  destory(): void {
    this.clear()
  }
}
