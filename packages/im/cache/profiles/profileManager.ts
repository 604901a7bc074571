import type { Callbacks } from '#im/client'
import type { Profile } from '#im/client/profileManager'
import { notBuilt } from '../notBuilt'
import type { DigestType, Peer } from '../types'

interface Conversation {
  id: string
  type: DigestType
}

type Change = { to: string; type?: DigestType } & {
  success?: (peer: Peer | undefined, request: { to: string; type?: DigestType }) => void
  error?: Callbacks['error']
}

/** Which conversations are muted, on top of the list or in the group assistant. */
export class ProfileManager {
  getProfile(_options: Callbacks<void>): void {
    notBuilt('ProfileManager.getProfile')
  }

  /** Whether it is known what is muted. */
  getMuteInfo(): boolean {
    return false
  }

  mute(_change: Change): void {
    notBuilt('ProfileManager.mute')
  }

  cancelMute(_change: Change): void {
    notBuilt('ProfileManager.cancelMute')
  }

  stick(_change: Change): void {
    notBuilt('ProfileManager.stick')
  }

  cancelStick(_change: Change): void {
    notBuilt('ProfileManager.cancelStick')
  }

  setGroupAssistant(_change: Change): void {
    notBuilt('ProfileManager.setGroupAssistant')
  }

  cancelGroupAssistant(_change: Change): void {
    notBuilt('ProfileManager.cancelGroupAssistant')
  }

  setMuteCache(_change: Conversation & { isMute: boolean }): Peer | undefined {
    return notBuilt('ProfileManager.setMuteCache')
  }

  setStickCache(_change: Conversation & { isStick: boolean }): Peer | undefined {
    return notBuilt('ProfileManager.setStickCache')
  }

  setGroupAssistantCache(_change: Conversation & { isGroupAssistant: boolean }): Peer | undefined {
    return notBuilt('ProfileManager.setGroupAssistantCache')
  }

  isMute(_id: string): boolean {
    return false
  }

  isStick(_id: string): boolean {
    return false
  }

  isGroupAssistant(_id: string): boolean {
    return false
  }

  async saveProfileCache(_profile: Profile): Promise<void> {
    notBuilt('ProfileManager.saveProfileCache')
  }

  async readProfileCache(): Promise<void> {
    notBuilt('ProfileManager.readProfileCache')
  }

  async changeMuteCache(_conversation: Conversation, _add: boolean): Promise<void> {
    notBuilt('ProfileManager.changeMuteCache')
  }

  async changeStickCache(_conversation: Conversation, _add: boolean): Promise<void> {
    notBuilt('ProfileManager.changeStickCache')
  }

  async changeGroupAssistantCache(_conversation: Conversation, _add: boolean): Promise<void> {
    notBuilt('ProfileManager.changeGroupAssistantCache')
  }

  destory(): void {}
}
