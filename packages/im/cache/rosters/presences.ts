import type { Callbacks } from '#im/client'
import { KWIMCache } from '../cache'
import { inSession } from '../session'
import type { IMRoster } from './roster'

/** Who is online. */
export const presences = () => ({
  getOnlineRosterList: (): IMRoster[] => KWIMCache.getRosterManager().filter(({ online }) => online),

  /** Without ids all contacts are asked for. */
  getRostersPresence({ ids, success, error }: { ids?: string[] } & Callbacks<IMRoster[]>): void {
    const rosters = KWIMCache.getRosterManager()
    const username = ids ?? rosters.keys()
    if (!username.length) return error?.()
    KWIMCache.chat.getRostersPresence({
      username,
      success: inSession(reports => {
        for (const { userid, presence = [] } of reports) {
          // They are online when one of their devices is.
          rosters.updateCache({ id: userid, online: presence.some(({ available }) => available === 1) })
        }
        success?.(rosters.getOnlineRosterList())
      }),
      error(reason) {
        for (const roster of rosters.getOnlineRosterList()) {
          roster.online = false
          KWIMCache.changed(roster)
        }
        error?.(reason)
      },
    })
  },
})
