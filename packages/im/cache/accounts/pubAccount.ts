import { notBuilt } from '../notBuilt'
import type { AccountUpdate, Space } from '../types'

/** An account that is neither a person nor a group: subscriptions, notifications, assistants, agents. */
export class IMPubAccount {
  id = ''
  name = ''
  photo = ''
  defaultPhoto = ''
  group?: string
  description?: string
  /** 1: the user can write to it. */
  model = 0
  pubType?: string
  spaceId?: string
  space?: Space
  /** "app", "alarm", "vmail" … of accounts that bring notifications. */
  notifyType?: string
  multilingual?: { zht: string; en: string }
  spellName = ''
  initial = ''
  integrated = ''
  nameColor = ''
  lastMessageDateline = 0
  mute = false
  stick = false
  loadedInfo = false
  querying = false
  infoLoadedList: ((account: IMPubAccount) => void)[] = []

  build(update: AccountUpdate = {}): void {
    Object.assign(this, update)
  }

  async initInfo(_options?: Pick<AccountUpdate, 'force' | 'infoLoaded'>): Promise<void> {
    notBuilt('IMPubAccount.initInfo')
  }

  getAttributes(): void {
    notBuilt('IMPubAccount.getAttributes')
  }

  syncInfo(_update: AccountUpdate): void {
    notBuilt('IMPubAccount.syncInfo')
  }

  getProfileInfo(_update: AccountUpdate): void {
    notBuilt('IMPubAccount.getProfileInfo')
  }

  getPhotoUrl(): string {
    return this.photo
  }

  save(): void {}

  updateInfoFromAgent(_agent: { name?: string; avatar?: string }): void {
    notBuilt('IMPubAccount.updateInfoFromAgent')
  }

  updateInfoFromClaw(_robot: { name?: string; robotName?: string; avatar?: string; logo?: string }): void {
    notBuilt('IMPubAccount.updateInfoFromClaw')
  }
}
