import { logger } from '#common/logger'
import { KWIMCache } from '../cache'
import type { AgentRobotEntry, CommonSecretary } from './records'

/** Whom of the AI assistants the user may use. */
export const secretaryLists = () => ({
  updateSecretaryList(ids: string[]): void {
    const digests = KWIMCache.getDigestManager()
    const known = new Set(digests.secretaryList)
    if (ids.length === digests.secretaryList.length && ids.every(id => known.has(id))) {
      return logger.info({ message: 'Sekretta列表未发生变化, 不更新列表' })
    }
    digests.secretaryList = ids
    for (const id of ids) KWIMCache.getPubAccountManager().updateCache({ id })
    KWIMCache.changedList(digests)
    digests.getUnreadNum()
  },

  updateCommonSecretaryList(secretaries: CommonSecretary[]): void {
    const digests = KWIMCache.getDigestManager()
    digests.commonSecretaryList = secretaries
    digests.getUnreadNum()
  },

  updateRobotList(robots: AgentRobotEntry[] = []): void {
    const digests = KWIMCache.getDigestManager()
    const spelling = KWIMCache.getSpellUtil()
    digests.robotList = robots.map(robot => ({
      ...robot,
      spellName: spelling.getIntegrated(robot.name),
      initial: spelling.getInitial(robot.name),
    }))
    digests.getUnreadNum()
  },
})
