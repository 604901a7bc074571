/*
 * Answers a host's requests from a table of functions, over two in-memory streams. Requests are
 * worked on side by side, so answers may come in another order; the id tells which request each
 * belongs to.
 */
import { PassThrough } from 'node:stream'
import { errorText } from '#constant/errorText'
import type { HostLink } from '#runtime/desktop/host/host'
import type { HostCalls } from '#runtime/desktop/host/protocol'

export type HostAnswers = { [Name in keyof HostCalls]?: (request: HostCalls[Name][0]) => unknown }
interface Request {
  id: number
  call: keyof HostCalls
  request: never
}

/** A host within this process, which speaks over the same lines. What it has no answer for is refused. */
export function hostHere(table: HostAnswers): HostLink & { answers: PassThrough } {
  const requests = new PassThrough()
  const answers = new PassThrough()
  async function answer({ id, call, request }: Request) {
    try {
      const act = table[call] as ((request: never) => unknown) | undefined
      if (!act) throw new Error(`the host knows no ${call}`)
      // JSON would drop an undefined result, so null goes instead, and Host turns it back.
      return { id, result: (await act(request)) ?? null }
    } catch (error) {
      return { id, error: errorText(error) }
    }
  }
  // Each chunk must hold whole lines, as nothing is carried over to the next.
  requests.on('data', (lines: Buffer) => {
    for (const line of lines.toString().trim().split('\n')) {
      void answer(JSON.parse(line) as Request).then(answered =>
        answers.write(`${JSON.stringify(answered)}\n`),
      )
    }
  })
  // The 'close' that follows tells Host of the end.
  return { requests, answers, end: () => void answers.destroy() }
}
