import { type UserInfo } from '#constant/records'
import { resolveDatabaseAction } from '#main/database/resolveDatabaseAction'
import { type DatabaseHandle, type Logger } from '#main/types'

type MemberId = UserInfo['member_id']

interface Parts {
  ctx: { userInfo: UserInfo | null; database: DatabaseHandle | null }
  open(memberId: MemberId): DatabaseHandle
  logger: Logger
}

/** Keeps the database of whoever is signed in open. Two changes after each other are done one by one. */
export function createMemberDatabase({ ctx, open, logger }: Parts) {
  let openMember: MemberId
  let last: Promise<void> = Promise.resolve()

  async function close() {
    const { database } = ctx
    ctx.database = null
    openMember = undefined
    await database?.terminate()
  }

  async function follow() {
    const { userInfo } = ctx
    const action = resolveDatabaseAction(openMember, userInfo)
    if (action === 'noop') return
    const nextMemberId = userInfo?.member_id
    logger.info('useDataBase 生命周期', { action, currentMemberId: openMember, nextMemberId })
    if (action !== 'open') await close()
    if (action === 'close') return
    ctx.database = open(nextMemberId)
    openMember = nextMemberId
    try {
      await ctx.database.initialize()
    } catch (error) {
      await close().catch(() => {})
      throw error
    }
  }

  return {
    useDataBase(): Promise<void> {
      const done = last.then(follow)
      last = done.catch((error: unknown) => logger.error('useDataBase 失败', { err: error }))
      return done
    },
    /** At the client's end. */
    async close() {
      await last
      await close()
    },
  }
}
export type MemberDatabase = ReturnType<typeof createMemberDatabase>
