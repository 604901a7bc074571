import type { UserInfo } from '#constant/records'
import { resolveDatabaseAction } from '#main/database/resolveDatabaseAction'
import type { Configuration, DatabaseHandle, Logger } from '#main/types'

type MemberId = UserInfo['member_id']

interface Parts {
  ctx: { userInfo: UserInfo | null; database: DatabaseHandle | null }
  open(memberId: MemberId): DatabaseHandle
  configuration: Configuration
  logger: Logger
}

const lastMemberKey = 'lastDatabaseMember'
/** Who has not come by then is at the login page, from which the files can be deleted. */
const aheadTime = 5000

/** Keeps the database of whoever is signed in open. Two changes after each other are done one by one. */
export function createMemberDatabase({ ctx, open, configuration, logger }: Parts) {
  let openMember: MemberId
  let last: Promise<void> = Promise.resolve()

  /** Open before a page has named its member, and out of the pages' reach until then. */
  let ahead: { memberId: string; database: DatabaseHandle; ready: Promise<unknown> } | undefined

  function begin(memberId: MemberId) {
    const database = open(memberId)
    return { memberId: String(memberId), database, ready: database.initialize() }
  }

  async function dropAhead() {
    const dropped = ahead
    ahead = undefined
    await dropped?.ready.catch(() => {})
    await dropped?.database.terminate()
  }

  function remember(memberId: string | null) {
    if (configuration.get(lastMemberKey) === memberId) return
    configuration
      .set(lastMemberKey, memberId)
      .catch((err: unknown) => logger.warn('记录数据库成员失败', { err }))
  }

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
    if (action === 'close') return remember(null)
    if (ahead && ahead.memberId !== String(nextMemberId)) await dropAhead()
    const { memberId, database, ready } = ahead ?? begin(nextMemberId)
    ahead = undefined
    ctx.database = database
    openMember = nextMemberId
    try {
      await ready
      remember(memberId)
    } catch (error) {
      await close().catch(() => {})
      throw error
    }
  }

  function inTurn(change: () => Promise<void>): Promise<void> {
    const done = last.then(change)
    last = done.catch((error: unknown) => logger.error('useDataBase 失败', { err: error }))
    return done
  }

  return {
    /** Who was signed in at the last end will want his conversations as soon as the window is there. */
    openAhead() {
      const memberId = configuration.get(lastMemberKey)
      if (typeof memberId !== 'string') return
      ahead = begin(memberId)
      // it is tried again when he comes, and fails then where he sees it
      ahead.ready.catch(() => (ahead = undefined))
      setTimeout(() => void inTurn(dropAhead), aheadTime).unref()
    },
    useDataBase: () => inTurn(follow),
    /** At the client's end. */
    async close() {
      await last
      await Promise.all([close(), dropAhead()])
    },
  }
}
