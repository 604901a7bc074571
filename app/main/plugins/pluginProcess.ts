import type { PluginMessage } from './messages'
import { startProcess } from './startProcess'

export interface Plugin {
  call(name: string, ...values: unknown[]): Promise<unknown>
  /** The plug-in gets a function as its last value. `onHeard` learns what it calls it with. */
  callWithListener(name: string, ...values: unknown[]): Promise<unknown>
  stop(): void
}

interface Options {
  /** The program that runs plug-ins. */
  program: string
  file: string
  /** The plug-in's surroundings. */
  env: NodeJS.ProcessEnv
  onHeard(value: unknown): void
  onPage?(address: string | null): void
  /** It ended by itself. */
  onEnd(how: { code: number | null; signal: string | null }): void
}

interface Pending {
  resolve(result: unknown): void
  reject(error: Error): void
}

/** Starts a plug-in in a process of its own. */
export function startPlugin({ program, file, env, onHeard, onPage, onEnd }: Options): Plugin {
  const child = startProcess(program, file, env)
  const pending = new Map<number, Pending>()
  let isStopped = false
  let lastId = 0

  child.on('message', message => {
    const told = message as PluginMessage
    if ('heard' in told) return onHeard(told.heard)
    if ('page' in told) return onPage?.(told.page)
    const asked = pending.get(told.id)
    pending.delete(told.id)
    if ('error' in told) asked?.reject(new Error(told.error))
    else asked?.resolve(told.result)
  })
  child.once('error', error => rejectAll(error))
  child.once('exit', (code, signal) => {
    rejectAll(new Error('the plug-in has ended'))
    if (!isStopped) onEnd({ code, signal })
  })

  function rejectAll(error: Error) {
    for (const { reject } of pending.values()) reject(error)
    pending.clear()
  }

  const send = (name: string, values: unknown[], hears = false) =>
    new Promise<unknown>((resolve, reject) => {
      const id = ++lastId
      pending.set(id, { resolve, reject })
      child.send({ id, name, values, hears }, error => {
        if (error && pending.delete(id)) reject(error)
      })
    })

  return {
    call: (name, ...values) => send(name, values),
    callWithListener: (name, ...values) => send(name, values, true),
    stop() {
      isStopped = true
      child.kill()
    },
  }
}
