/*
 * Routes a page's commands and hands the shell's events to the page's handlers. `cmdAsync` runs an
 * action here if `localActions` has it; otherwise the request leaves with an id, and its callback
 * waits until a reply brings that id back. Events arrive over two channels and meet in `tell`. The
 * shell is told of an event when its first handler comes and when its last one goes, not in
 * between.
 */
import type { ActionReply, BusMessage } from '#constant/actionRequest'
import { ErrorCode } from '#constant/errorCode'
import { errorText } from '#constant/errorText'
import type { PageLogger, Renderer } from '#preload/bridge'
import type { LocalActions } from '#preload/localActionTypes'

type Callback = (reply: object) => void
type Handler = (event: string, data: unknown) => void

interface Parts {
  localActions: LocalActions
  send(channel: 'asynchronous-message', request: object): void
  on(channel: string, listener: (message: unknown) => void): void
  logger: Pick<PageLogger, 'error'>
}

/**
 * The missing id tells an event from the reply to a command that is itself called 'emit'.
 */
const isBusMessage = (message: object): message is BusMessage =>
  'action' in message && message.action === 'emit' && !('id' in message)

/** Commands to the shell or to the page itself, and the shell's events. */
export function createRenderer({ localActions, send, on, logger }: Parts): Renderer {
  const callbacks = new Map<string, Callback>()
  const subscribers = new Map<string, Set<Handler>>()
  let lastId = 0

  const toShell = (action: string, data: unknown, callback?: Callback) => {
    const id = `${++lastId}`
    // Kept before sending, so that even an immediate reply finds it.
    if (callback) callbacks.set(id, callback)
    send('asynchronous-message', { action, data, id })
  }

  const runHere = (action: keyof LocalActions, data: unknown, callback?: Callback) => {
    let outcome: object
    try {
      const run = localActions[action] as (data: unknown) => unknown
      const result = run(data)
      // What takes longer answers through the functions in its data.
      outcome = { code: ErrorCode.SUCCESS, result: result instanceof Promise ? undefined : result }
    } catch (error) {
      const message = errorText(error)
      outcome = { code: ErrorCode.PAGE_HANDLER_ERROR, error: message }
    }
    const reply = { action, data, ...outcome }
    // Outside the `try`: an error in the callback goes to the caller and is not reported as a
    // failure of the action.
    callback?.(reply)
    return reply
  }

  const tell = (event: string, data: unknown) => {
    for (const handler of subscribers.get(event) ?? []) {
      try {
        handler(event, data)
      } catch (error) {
        logger.error('事件回调执行失败', { event, error })
      }
    }
  }

  on('asynchronous-reply', message => {
    const content = message as ActionReply | BusMessage
    if (isBusMessage(content)) return tell(content.data.event, content.data.data)
    const callback = callbacks.get(content.id)
    // Forgotten before the call, so a repeated reply finds nothing.
    callbacks.delete(content.id)
    callback?.(content)
  })
  on('main-process-messages', message => {
    const { action, data } = message as { action: string; data: unknown }
    tell(action, data)
  })

  return {
    cmdAsync(action: string, data?: unknown, callback?: Callback) {
      // Own names only: 'toString', which every object inherits, goes to the shell.
      if (Object.hasOwn(localActions, action)) return runHere(action as keyof LocalActions, data, callback)
      toShell(action, data, callback)
    },
    subscribeEvent(event: string, handler: Handler) {
      const handlers = subscribers.get(event)
      if (handlers) return void handlers.add(handler)
      subscribers.set(event, new Set([handler]))
      toShell('event-subscribe', { event })
    },
    unSubscribeEvent(event: string, handler?: Handler) {
      const handlers = subscribers.get(event)
      if (!handlers) return
      if (handler) handlers.delete(handler)
      // Others still listen. Without a `handler` this is passed over and all of them go.
      if (handler && handlers.size) return
      subscribers.delete(event)
      toShell('event-unsubscribe', { event })
    },
  } as Renderer
}
