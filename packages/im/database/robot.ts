import type { Row } from '#constant/dbSchema'
import type { DatabaseTools } from './host'
import { report } from './outcome'
import { columnValues, listOf, rowOf } from './values'

export type StoredRobot = Row<'groupRobot'> & { id: string }

/** A robot of a group, as the group service describes it. */
export type RobotRecord = { id: string; oppositeId: string } & { [Column in keyof StoredRobot]?: unknown }

/** Robots of a conversation. */
export const robot = ({ dbClient, manager }: DatabaseTools) => ({
  /** Replaces whole rows. */
  async insertRobot(given: RobotRecord | readonly RobotRecord[]) {
    if (!given) return
    const data = listOf(given).map(toRobotRow)
    await report(() => manager.insert({ tableName: 'groupRobot', data }))
  },

  /** Sets the columns of the first robot on all of them. */
  async updateRobot(given: readonly ({ id: string } & Partial<RobotRecord>)[]) {
    const data = (given ?? []).map(withoutWebhook)
    await report(() => manager.update({ tableName: 'groupRobot', primaryId: 'id', data }))
  },

  async queryAllRobot({ oppositeId }: { oppositeId: string }) {
    const sql = 'SELECT * FROM groupRobot WHERE oppositeId = @oppositeId'
    if (oppositeId) return dbClient.allOrFail<StoredRobot>(sql, { oppositeId })
  },

  async deleteRobot({ robotUserId, oppositeId }: { robotUserId: string; oppositeId: string }) {
    if (!robotUserId || !oppositeId) return
    const sql = 'DELETE FROM groupRobot WHERE robotUserId = @robotUserId AND oppositeId = @oppositeId'
    const failure = { message: '删除群机器人失败', extra: { robotUserId, oppositeId } }
    await report(() => dbClient.execDelete(sql, { robotUserId, oppositeId }), {}, failure)
  },

  async deleteAllRobot({ oppositeId }: { oppositeId: string }) {
    if (!oppositeId) return
    const sql = 'DELETE FROM groupRobot WHERE oppositeId = @oppositeId'
    const failure = { message: '删除群内所有机器人失败', extra: { oppositeId } }
    await report(() => dbClient.execDelete(sql, { oppositeId }), {}, failure)
  },
})

const toRobotRow = (given: RobotRecord) => ({ ...rowOf('groupRobot', given), accessToken: '' })

/** Whoever knows the webhook's address can write to the group, so it does not lie in the file. */
const withoutWebhook = (given: object) => {
  const values = columnValues(given)
  return 'accessToken' in values ? { ...values, accessToken: '' } : values
}
