/** What avatars read of a person, an assistant or a device. */
export interface AvatarRecord {
  id?: string
  name?: string
  photo?: string
}

export interface AvatarMember {
  id: string
  roster?: AvatarRecord
}

export interface AvatarGroup extends AvatarRecord {
  /** The members in the group's order. */
  array: readonly AvatarMember[]
  isInnerGroup: () => boolean
}

export interface AvatarAccount extends AvatarRecord {
  /** The kind of notices that the account sends, such as "system". */
  notifyType?: string
  getPhotoUrl: () => string
}

export interface AvatarMessage {
  notify?: { author?: { id: string }; photo?: string; getPhotoUrl: () => string }
}

interface Records<Value> {
  /** The record of an id, made when it is missing; it fills in later. */
  updateCache(record: { id: string }): Value | undefined
}

interface Found<Value> {
  get(id: string): Value | undefined
}

/** The part of `KWIMCache` that avatars need. */
export interface AvatarCache {
  getRosterManager(): Records<AvatarRecord>
  getGroupManager(): Found<AvatarGroup> & { getById(id: string): Promise<AvatarGroup | undefined> }
  getPubAccountManager(): Records<AvatarAccount> & Found<AvatarAccount>
  getMessageManager(): Found<AvatarMessage>
  getAssistantManager(): Records<AvatarRecord>
  getDevicerManager(): Records<AvatarRecord>
}

let connected: AvatarCache | undefined

/** The page with the conversations hands in its cache; elsewhere avatars draw from their properties alone. */
export const connectAvatars = (cache?: AvatarCache) => void (connected = cache)

export const avatarCache = () => connected

/** A group that is known is there at once; another one is looked up. */
export function findGroup(id: string) {
  const groups = connected?.getGroupManager()
  const known = groups?.get(id)
  return known?.name ? known : groups?.getById(id)
}
