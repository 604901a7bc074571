/*
 * Turns one text line to the shell into calls, one-way messages and subscriptions for page code.
 * What goes out is written as text and counted; what comes in either settles the waiting call with
 * its id or goes to the listeners of its channel. Synchronous calls bypass that line with a
 * blocking request, and the count ties the two together.
 */
import type { PageRuntime } from '#constant/pageRuntime'
import {
  type FromPage,
  type PageStart,
  type SyncAnswer,
  type ToPage,
  internal,
  syncAddress,
} from '#runtime/messageForm'
import { read, write } from '#runtime/plainData'

type Listener = (...args: unknown[]) => void

/** The page's end of the line to the shell. */
export function connect(
  start: PageStart,
  send: (text: string) => void,
  onReceive: (receive: (text: string) => void) => void,
): PageRuntime {
  const listeners = new Map<string, Set<Listener>>()
  const calls = new Map<number, { done: (result: unknown) => void; fail: (error: Error) => void }>()
  // Page code may replace these later.
  const { XMLHttpRequest } = window
  let sent = 0
  let lastCall = 0

  const post = (message: FromPage) => {
    sent++
    send(write(message))
  }

  onReceive(text => {
    const message = read(text) as ToPage
    if (message.type === 'answer') {
      const call = calls.get(message.id)
      // Each id settles once; an answer to an unknown id is dropped.
      calls.delete(message.id)
      if (message.error === undefined) call?.done(message.result)
      else call?.fail(new Error(message.error))
      return
    }
    // A listener added to this channel during the loop is still reached, a removed one no longer.
    // One that throws does not stop the rest.
    for (const listener of listeners.get(message.channel) ?? []) {
      try {
        listener(...message.args)
      } catch (error) {
        reportError(error)
      }
    }
  })

  return {
    id: start.id,
    kind: start.kind,
    data: start.data,
    invoke: (channel, ...args) =>
      new Promise((done, fail) => {
        const id = ++lastCall
        post({ type: 'invoke', id, channel, args })
        // Comes after the post, so if that throws, the promise rejects and no entry stays behind.
        calls.set(id, { done, fail })
      }),
    send: (channel, ...args) => post({ type: 'send', channel, args }),
    sendSync(channel, ...args) {
      // The shell learns of a new document with its first message; a page that stands still sends none.
      if (!sent) post({ type: 'send', channel: `${internal}here`, args: [] })
      const request = new XMLHttpRequest()
      request.open('POST', syncAddress, false)
      // After three posts the count is 3, which tells how many messages precede this call, as the
      // request may overtake them.
      request.send(write({ type: 'sync', count: sent, channel, args } satisfies FromPage))
      const { result, error } = read(request.responseText) as SyncAnswer
      if (error !== undefined) throw new Error(error)
      return result
    },
    on(channel, listener) {
      // The same function added twice is held once, so the first removal ends both.
      const known = listeners.get(channel) ?? new Set()
      listeners.set(channel, known.add(listener))
      return () => void known.delete(listener)
    },
    sendToHost() {},
    pathOfFile: () => '',
    createGuest() {
      throw new Error('not here')
    },
  }
}
