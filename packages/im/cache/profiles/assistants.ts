import { BaseList } from '#im/client'
import { notBuilt } from '../notBuilt'
import type { AssistantUpdate, Space } from '../types'

/** The chat with oneself. Its id is the user's own. */
export class IMFileAssistant {
  id = ''
  name = ''
  photo = ''
  initial = ''
  integrated = ''
  mute = false
  stick = false

  build(update: AssistantUpdate): void {
    Object.assign(this, update)
  }

  getPhotoUrl(): string {
    return this.photo
  }
}

/** A digital assistant of a tenant. */
export class IMDigitalAiAssistant {
  readonly type = 'digitalAiAssistant'
  id = ''
  name = ''
  defaultName?: string
  photo = ''
  initial = ''
  integrated = ''
  labelName?: string
  labelVersion?: string
  mute = false
  stick = false
  spaceInfo?: Partial<Space> & { spaceId?: string; spaceName?: string }
  spaceId?: string
  tenantId?: string
  spaceName?: string

  build({ type: _type, ...update }: AssistantUpdate): void {
    Object.assign(this, update)
  }

  getPhotoUrl(): string {
    return this.photo
  }
}

export type Assistant = IMFileAssistant | IMDigitalAiAssistant

/** The chat with oneself and the digital assistants, by their ids. */
export class AssistantCache extends BaseList<Assistant> {
  initCache(): void {
    notBuilt('AssistantCache.initCache')
  }

  updateCache(update: AssistantUpdate): Assistant | undefined {
    if (!update.id) return
    const known = this.get(update.id)
    const made = update.isDigitalAiAssistant ? new IMDigitalAiAssistant() : new IMFileAssistant()
    const assistant = known ?? this.set(update.id, made)
    assistant?.build(update)
    return assistant
  }

  queryAssistants(_keyword: string): Assistant[] {
    return notBuilt('AssistantCache.queryAssistants')
  }

  destory(): void {
    this.clear()
  }
}
