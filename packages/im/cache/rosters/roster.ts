import type { RosterUpdate, RosterType, WorkStatus } from '../types'
import { notBuilt } from '../notBuilt'

/** A person: a colleague, a friend, the user, a group's robot or an AI assistant. */
export class IMRoster {
  id = ''
  readonly type = 'roster'
  name = ''
  nameColor = ''
  /** The name that `initial` and `integrated` were made from. */
  spellName = ''
  initial = ''
  integrated = ''
  rosterRemark = ''
  /** Where the photo is downloaded. */
  photo = ''
  defaultPhoto = ''
  /** When the card was loaded. */
  dateline = 0
  vltUserId = ''
  isDigitalStaff = 0
  ask = 0
  recv = 0
  subscription?: string
  rosterType: RosterType = 'none'
  favoriteType = 'none'
  favorite = false
  online = false
  friendReqReaded = false
  isFollow = false
  lastMessageDateline = 0
  mute = false
  stick = false
  workStatus: WorkStatus = {}
  /** Whether the user and this one share a tenant; nothing until that was asked. */
  hasCommonTenant?: boolean
  isAiAssistant = false
  digitalId?: string
  callbackUrl?: string
  deactivate?: number
  loadedInfo = false
  querying = false
  infoLoadedList: ((roster: IMRoster) => void)[] = []

  build(update: RosterUpdate = {}): void {
    Object.assign(this, update)
  }

  baseInfo(_card: RosterUpdate): void {
    notBuilt('IMRoster.baseInfo')
  }

  getAiAttributes(): void {
    notBuilt('IMRoster.getAiAttributes')
  }

  syncInfo(_update?: RosterUpdate): void {
    notBuilt('IMRoster.syncInfo')
  }

  getProfileInfo(_update: RosterUpdate): void {
    notBuilt('IMRoster.getProfileInfo')
  }

  isExpires(): boolean {
    return notBuilt('IMRoster.isExpires')
  }

  async initVCard(
    _options?: Pick<RosterUpdate, 'force' | 'infoLoaded' | 'updateDB' | 'vcard'>,
  ): Promise<void> {
    notBuilt('IMRoster.initVCard')
  }

  getPhotoUrl(): string {
    return this.photo
  }

  save(): void {
    notBuilt('IMRoster.save')
  }

  getAttributes(_update: RosterUpdate): RosterType {
    return notBuilt('IMRoster.getAttributes')
  }

  updateRobotInfo(_robot: { logo?: string; name?: string }): void {
    notBuilt('IMRoster.updateRobotInfo')
  }
}
