/*
 * Lets page code run in a test against a shell made of plain functions. What the page asks is
 * written down in `calls`; `invoke` and `cmdAsync` then both go through `ask`, where the first
 * passes a failure on as a rejection and the second turns it into a reply with an error code.
 * `send` and `sendTo` are only recorded. In the other direction, bus events and raw messages have
 * separate listener tables, so a name used in both does not mix them.
 */
import type { Invoke, Invokable } from '#preload/signatures'
import type { Korvane, Renderer } from '#preload/bridge'

type Answers = {
  [Channel in keyof Invokable]?: (
    ...args: Parameters<Invokable[Channel]>
  ) => ReturnType<Invokable[Channel]> | Promise<ReturnType<Invokable[Channel]>>
}
type AnyFunction = (...args: never[]) => unknown

export interface Call {
  /** 'invoke', 'send', 'sendTo' or 'cmdAsync'. */
  way: string
  name: string
  /**
   * `sendTo` puts its `id` first: `sendTo(3, 'x', 1)` is kept as `[3, 1]`.
   */
  args: unknown[]
}

/**
 * The bridges of a page with a scripted shell behind them. Answers are given by channel or action; a call
 * without one rejects, as a channel without a handler does. `calls` keeps what the page asked, `emit` and
 * `message` play the shell.
 */
export function fakeShell(answers: Answers = {}) {
  const calls: Call[] = []
  const events = new Map<string, Set<AnyFunction>>()
  const listeners = new Map<string, Set<AnyFunction>>()
  // A `Set` holds each listener once, so a function that is added twice under a name is still
  // called once.
  const adder = (table: Map<string, Set<AnyFunction>>) => (name: string, listener: AnyFunction) =>
    void (table.get(name) ?? table.set(name, new Set()).get(name)!).add(listener)
  // Without a listener the whole name goes, which is why `removeAllListeners` can share this.
  const remover = (table: Map<string, Set<AnyFunction>>) => (name: string, listener?: AnyFunction) =>
    void (listener ? table.get(name)?.delete(listener) : table.delete(name))

  // Being async, it turns an answer that throws at once into a rejection as well.
  const ask = async (name: string, args: unknown[]) => {
    const answer = answers[name as keyof Invokable] as AnyFunction | undefined
    if (!answer) throw new Error(`No handler registered for '${name}'`)
    return answer(...(args as never[]))
  }
  const invoke = (async (name: string, ...args: unknown[]) => {
    // Noted before the answer is sought, so a call that fails is in the list, too.
    calls.push({ way: 'invoke', name, args })
    return ask(name, args)
  }) as Invoke
  const send = (name: string, ...args: unknown[]) => void calls.push({ way: 'send', name, args })

  const korvane = {
    invoke,
    send,
    sendTo: (id: number, name: string, ...args: unknown[]) =>
      void calls.push({ way: 'sendTo', name, args: [id, ...args] }),
    messaging: {
      on: adder(listeners),
      once: adder(listeners),
      removeListener: remover(listeners),
      removeAllListeners: remover(listeners),
      send,
      invoke,
      getPathForFile: (file: File) => (file as File & { path?: string }).path ?? '',
    },
    fileOf: async (path: string) => new File([`content of ${path}`], path.split('/').at(-1)!),
    uba: { reportUbaAnalys: () => {} },
    context: { closeLoadingView: () => send('closeLoading') },
    browserInfo: {
      browserMode: 0,
      browserType: 1040,
      webContentsId: 1,
      ownerWebContentsId: 1,
      mainWebContentsId: 1,
      partition: '',
      windowId: 1,
    },
  } as unknown as Korvane

  const renderer = {
    async cmdAsync(action: string, data: unknown, callback?: (reply: object) => void) {
      calls.push({ way: 'cmdAsync', name: action, args: [data] })
      // `then` takes both outcomes, so a missing answer does not reject here: the callback gets
      // code 10001 and the message.
      const reply = await ask(action, [data]).then(
        result => ({ code: 0, result }),
        (error: Error) => ({ code: 10001, error: error.message }),
      )
      callback?.({ action, data, ...reply })
    },
    subscribeEvent: adder(events),
    unSubscribeEvent: remover(events),
  } as unknown as Renderer

  return {
    korvane,
    renderer,
    calls,
    /** A bus event reaches the page. */
    emit: (event: string, data?: unknown) =>
      events.get(event)?.forEach(handler => handler(...([event, data] as never[]))),
    /** A raw message reaches the page. */
    message: (channel: string, ...args: unknown[]) =>
      listeners
        .get(channel)
        ?.forEach(listener => listener(...([{ channel }, ...args] as unknown as never[]))),
  }
}
