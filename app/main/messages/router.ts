import type { ActionReply, ActionRequest } from '#constant/actionRequest'
import { ErrorCode } from '#constant/errorCode'
import { errorText } from '#constant/errorText'
import { mayReach, type PageRelations } from '#main/messages/access'
import type { ActionTable, BrelWindow, MessageRouter, Shell } from '#main/types'
import type { Page } from '#runtime/types'

type PageHandler = (from: Page, ...args: never[]) => unknown

const isRequest = (value: unknown): value is ActionRequest =>
  typeof value === 'object' && value !== null && typeof (value as ActionRequest).action === 'string'

/** Every message from a page comes through here: first whether its sender may, then who answers. */
export function createRouter(
  shell: Pick<Shell, 'runtime' | 'ctx' | 'loggers' | 'windowManager'>,
  pages: PageRelations,
): MessageRouter {
  const { ipc } = shell.runtime
  const { statistics } = shell.ctx
  const { logger } = shell.loggers
  const invokes = new Set<string>()
  const actions = new Map<string, PageHandler>()

  const handle = (channel: string, handler: PageHandler) => {
    if (invokes.has(channel)) logger.warn('重复注册的通道，替换原处理函数', { channel })
    invokes.add(channel)
    statistics.invokeHandlers++
    ipc.handle(channel, (from: Page, ...args: never[]) => {
      statistics.pageInvokes++
      return handler(from, ...args)
    })
  }

  async function reply(from: Page, { action, data, id }: ActionRequest): Promise<ActionReply> {
    const request = { action, data, id }
    const handler = actions.get(action)
    if (!handler) {
      return { ...request, code: ErrorCode.NO_PAGE_HANDLER, error: `No handler registered for '${action}'` }
    }
    try {
      return { ...request, code: ErrorCode.SUCCESS, result: await handler(from, data as never) }
    } catch (error) {
      const message = errorText(error)
      return { ...request, code: ErrorCode.SHELL_HANDLER_ERROR, error: message }
    }
  }

  ipc.guard((from, channel, args) => {
    if (mayReach(from, channel, args, pages)) return true
    logger.warn('拒绝非客户端页面的请求', { channel, webContentsId: from.id })
    return false
  })
  ipc.on('asynchronous-message', async (from, request: unknown) => {
    if (isRequest(request)) from.send('asynchronous-reply', await reply(from, request))
  })

  return {
    handle: (channel, handler) => handle(channel, handler as PageHandler),
    removeHandler(channel) {
      invokes.delete(channel)
      ipc.handle(channel, undefined)
    },
    on: (channel, listener) => ipc.on(channel, listener as (from: Page, ...args: never[]) => void),
    onSync: (channel, handler) => ipc.handleSync(channel, handler as PageHandler),
    async runAction(window, action, data) {
      const handler = actions.get(action)
      if (!handler) throw new Error(`nobody answers '${action}'`)
      return handler(window.webContents, data as never)
    },
    answerPage: (action, handler) => void actions.set(action, handler as PageHandler),
    registerActions(table: ActionTable) {
      for (const [name, action] of Object.entries(table)) {
        const handler = (from: Page, data: unknown, ...more: unknown[]) => {
          const window = shell.windowManager.fromWebContentsId(from.id)
          // A window that closed meanwhile asks for nothing any more.
          if (window) return action(window, ...([data ?? {}, ...more] as never[]))
        }
        actions.set(name, handler)
        handle(name, handler)
      }
    },
  }
}

/** An event of a native plug-in for the window that uses it. */
export function sendMainMessage(window: BrelWindow | undefined, action: unknown, data: unknown) {
  if (window && !window.isDestroyed() && typeof action === 'string') {
    window.webContents.send('main-process-messages', { action, data })
  }
}
