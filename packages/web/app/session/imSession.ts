import type { Clock } from '#common/clock'
import { logger } from '#common/logger'
import type { CacheOptions } from '#im/cache'
import type { KWIMChat } from '#im/client'
import type { Tokens } from './tokens'

/** This client among the kinds of clients. */
const appType = 8
/** The other side closed the socket. */
const closedByServer = '1006'
/** Nobody need know of a connection that takes no longer. */
const quickReturn = 2000
/** The first one comes after everything that a start has to do. */
const quickStart = 15_000

interface SessionParts {
  tokens: Tokens
  chat: Pick<KWIMChat, 'login'>
  clock: Clock
  user: () => { member_id?: string; token?: string } | undefined
  /** A login is under way. */
  onLoggedIn: () => void
  setOnline: (isOnline: boolean) => void
  onOpened: () => void
}

/** Signs in to the message service, and again whenever the connection or the token was lost. */
export function createImSession(parts: SessionParts) {
  const { tokens, chat, clock, user, onLoggedIn, setOnline } = parts
  let refusals = 0
  let wasConnected = false
  let stopWaiting: (() => void) | undefined

  /** Whatever holds the connection up, and however silently: without one the client is offline. */
  function awaitConnection() {
    stopWaiting ??= clock.after(wasConnected ? quickReturn : quickStart, () => setOnline(false))
  }

  function endWait() {
    stopWaiting?.()
    stopWaiting = undefined
  }

  function logIn() {
    void tokens.validateToken({
      success: () =>
        void tokens.getImToken({
          success({ token, expiration }) {
            const { member_id: username, token: identify } = user() ?? {}
            chat.login({ username, token, appType, identify, expiration })
            onLoggedIn()
          },
        }),
    })
  }

  /** A service that refuses every login is asked less and less often. */
  function logInAgain() {
    const pause = refusals && Math.min(500 * 2 ** refusals, 60_000)
    refusals += 1
    awaitConnection()
    clock.after(pause, logIn)
  }

  const callbacks = {
    onLine(_event, proceed) {
      logger.info({ message: '监听断网重连' })
      void tokens.validateToken({ success: proceed })
      tokens.hurryImToken()
    },

    onExpiration(deliver) {
      logger.info({ message: '监听token即将过期' })
      void tokens.validateToken({
        success: () =>
          void tokens.getImToken({ success: ({ token, expiration }) => deliver(token, expiration) }),
      })
    },

    onAuthError() {
      logger.error({ message: '监听认证异常' })
      logInAgain()
    },

    /** It may let the user in later; the connection does not come back by itself. */
    onServerError() {
      logger.error({ message: '监听服务器拒绝访问' })
      logInAgain()
    },

    onOpened() {
      refusals = 0
      wasConnected = true
      endWait()
      parts.onOpened()
    },

    onConnectError(error) {
      const { errorCode } = error as { errorCode?: unknown }
      if (String(errorCode) !== closedByServer) setOnline(false)
      else awaitConnection()
    },

    onClosed: () => setOnline(false),
  } satisfies CacheOptions

  return { logIn, callbacks, awaitConnection, endWait }
}
