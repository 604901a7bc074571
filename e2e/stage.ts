import type { ChildProcess } from 'node:child_process'
import type { StageCalls } from '#runtime/desktop/stageCalls'

export type ClientStage = {
  [Name in keyof StageCalls]: (
    ...args: Parameters<StageCalls[Name]>
  ) => Promise<Awaited<ReturnType<StageCalls[Name]>>>
}

/** Plays the user outside the pages of a running client: dialogs, tray, notices, keys, clipboard. */
export function stageOf(client: ChildProcess): ClientStage {
  let last = 0
  const ask = (stage: string, args: unknown[]) =>
    new Promise((done, failed) => {
      const id = ++last
      const hear = (message: unknown) => {
        const answer = message as { id: number; result?: unknown; error?: string }
        if (answer.id !== id) return
        client.off('message', hear)
        if (answer.error === undefined) done(answer.result)
        else failed(new Error(answer.error))
      }
      client.on('message', hear)
      client.send({ stage, id, args }, error => error && failed(error))
    })
  const stage = new Proxy(
    {},
    {
      get:
        (_, name: string) =>
        (...args: unknown[]) =>
          ask(name, args),
    },
  )
  return stage as ClientStage
}
