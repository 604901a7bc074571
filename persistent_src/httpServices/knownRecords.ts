import { currentHooks } from './hooks'

export interface KnownGroup {
  kind: 'inner' | 'project' | 'cooperation' | 'other'
  gid?: string
  businessId?: string
}

/** What the page's caches know already. They lie behind this room, so the page hands them in with `init`. */
export interface KnownRecords {
  findGroup: (imGroupId: string) => KnownGroup | undefined
  /** The id of the unified identity. */
  findVltUserId: (memberId: string) => string | undefined
  keepVltUserIds: (ids: Record<string, string>) => void
}

const nothingKnown: KnownRecords = {
  findGroup: () => undefined,
  findVltUserId: () => undefined,
  keepVltUserIds: () => {},
}

export const knownRecords = () => currentHooks()?.known ?? nothingKnown
