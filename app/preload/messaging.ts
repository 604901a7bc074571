import type { PageRuntime } from '#constant/pageRuntime'
import type { Messaging } from '#preload/bridge'

type Listener = (event: { channel: string }, ...args: unknown[]) => void

/** Messages by channel, with listeners that can be taken away by themselves or all at once. */
export function createMessaging(runtime: PageRuntime): Messaging {
  const channels = new Map<string, Map<Listener, () => void>>()

  const removeListener = (channel: string, listener: Listener) => {
    channels.get(channel)?.get(listener)?.()
    channels.get(channel)?.delete(listener)
  }
  const add = (channel: string, listener: Listener, isOnce: boolean) => {
    removeListener(channel, listener)
    const listeners = channels.get(channel) ?? new Map<Listener, () => void>()
    const event = { channel }
    const end = runtime.on(channel, (...args) => {
      if (isOnce) removeListener(channel, listener)
      listener(event, ...args)
    })
    channels.set(channel, listeners.set(listener, end))
  }

  return {
    on: (channel: string, listener: Listener) => add(channel, listener, false),
    once: (channel: string, listener: Listener) => add(channel, listener, true),
    removeListener,
    removeAllListeners(channel: string) {
      channels.get(channel)?.forEach(end => end())
      channels.delete(channel)
    },
    send: runtime.send,
    sendSync: runtime.sendSync,
    invoke: runtime.invoke,
    getPathForFile: runtime.pathOfFile,
  } as Messaging
}
