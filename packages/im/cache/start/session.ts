import { logger } from '#common/logger'
import { CONNECT_STATUS, type IMSessionHooks } from '#im/client'
import type { CacheRoot } from '../root'
import { attempt } from './attempt'

/** The first connection, when it opens so soon after the login, finds everything being loaded. */
const FRESH = 5000

/** What the cache does when the user signs in, the connection opens, closes or fails. */
export function sessionHandlers(cache: CacheRoot): Partial<IMSessionHooks> {
  const { chat, clock, callbacks: page, database } = cache
  let loginTime = 0
  let isFirstConnection = false

  function load() {
    cache.clearTimeout()
    cache.catchUp = undefined
    cache.initLoadModules()
    attempt(chat, 'Init_load_Assistants', () => cache.initCache())
  }

  async function onLogin() {
    const started = (loginTime = clock.now())
    isFirstConnection = true
    page.onOpenDB?.()
    try {
      await database.message.deleteMessages()
    } catch (err) {
      logger.warn({ message: '消息清理任务失败', extra: { err } })
    }
    // Meanwhile the user may have signed out, or in again.
    if (loginTime === started && chat.getConnectStatus() !== CONNECT_STATUS.INIT) load()
  }

  function onOpened() {
    const isLoading = isFirstConnection && Math.abs(clock.now() - loginTime) <= FRESH
    isFirstConnection = false
    if (!isLoading) load()
    cache.catchUp?.()
    cache.catchUp = undefined
    cache.getMessageManager().sendUntoldReceipts()
    const rosters = cache.getRosterManager()
    for (const send of rosters.unconfirmed.values()) send()
    if (cache.getConfig().INIT_LOAD_MODULE.ROSTERS) {
      attempt(chat, 'Init_load_Rosters', () =>
        rosters.getRosters({ success: () => page.onRostersLoaded?.() }),
      )
    }
    page.onOpened?.()
    rosters.getRosterInfo({ force: true, success: roster => page.onCurrentUserLoaded?.(roster) })
  }

  /** Nothing waits for a contact any longer. */
  const ended =
    <Values extends unknown[]>(tell?: (...values: Values) => void) =>
    (...values: Values) => {
      cache.clearTimeout()
      tell?.(...values)
    }

  return {
    onLogin: () => void onLogin(),
    onOpened,
    onClosed: ended(page.onClosed),
    onConflicted: ended(page.onConflicted),
    onClientKickout: ended(page.onClientKickout),
    onUpdatePassword: ended(page.onUpdatePassword),
    onAuthError: ended(page.onAuthError),
    onServerError: ended(page.onServerError),
    onConnectError: ended(page.onConnectError),
    onLine: page.onLine,
    onExpiration: page.onExpiration,
  }
}
