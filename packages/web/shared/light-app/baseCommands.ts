/*
 * Carries out what a light app asks of the panel around it, by the name of the event.
 * `runBaseCommand` looks for the name in `trustedCommands`, then in `commands`, and takes what is
 * in neither for a request to show a name card. Commands answer with a result or an error, some at
 * once and some by a promise.
 */
import type { HostedPage } from '#common/hostedPages'
import { type Fields, fieldsOf, isRecord, numberIn, textOf } from '#common/json'
import { openConversation } from '#common/openConversation'
import { pageActions } from '#common/pageActions'
import { runCommand } from '#common/shell'
import { runHostCommand } from '../web-container/hostCommands'

export interface Answer {
  result?: unknown
  error?: unknown
}

/** Whose panel it is. */
export interface CommandSource {
  page: HostedPage
  close: () => void
}

type Command = (data: Fields, source: CommandSource) => Answer | Promise<Answer>

/**
 * One object shared by the commands that have nothing to tell, so nobody may write to it.
 */
const done: Answer = { result: 'ok' }

/** Any action of the shell. */
const runShellAction = ({ event, data }: Fields) =>
  new Promise<Answer>(answer => {
    // Only these two fields go on to the app; whatever else the outcome holds stays here.
    const reply = (outcome: Answer) => answer({ result: outcome.result, error: outcome.error })
    runCommand(textOf(event) as never, data as never, reply as never)
  })

/** They reach what is stored and signed in here, and so are for pages of the service alone. */
export const trustedCommands: Record<string, Command> = {
  'get-storage': ({ key }) => ({ result: localStorage.getItem(textOf(key)) ?? '' }),
  'set-storage': ({ key, value }) => {
    // Text is stored as it is, all else as JSON. `get-storage` does not parse it: `{ a: 1 }` comes
    // back as the text `{"a":1}`.
    localStorage.setItem(textOf(key), typeof value === 'string' ? value : JSON.stringify(value))
    return done
  },
  'remove-storage': ({ key }) => {
    localStorage.removeItem(textOf(key))
    return done
  },
  cmd: runShellAction,
}

const commands: Record<string, Command> = {
  'close-app': (_data, { close }) => {
    // the answer goes out before the panel does
    queueMicrotask(close)
    return done
  },
  'open-url': ({ url }, { page }) => {
    // Not awaited: 'ok' says that the command was passed on, not that the page has opened.
    void runHostCommand({ module: 'open-url', url }, page)
    return done
  },
  'get-app-info': () => ({}),
  test: () => done,
}

/** The name card of whom the app names. */
function openCard(target: unknown): Answer {
  const { id, type, vltUserId, unauthorized } = fieldsOf(target)
  if ((type !== 'chat' && type !== 'pubaccount') || !(id || vltUserId)) return { error: 'Invalid parameters' }
  const who = { id: textOf(id), vltUserId: textOf(vltUserId), unauthorized: numberIn(unauthorized) }
  // The answer does not wait for the card, and a failure to show it is dropped.
  pageActions.showNameCard({ ...who, send: true, callback: openConversation }).catch(() => {})
  return done
}

export function runBaseCommand(
  event: string,
  data: unknown,
  source: CommandSource,
): Answer | Promise<Answer> {
  // `Object.hasOwn` keeps an event called 'toString' from finding an inherited function.
  const table = Object.hasOwn(trustedCommands, event) ? trustedCommands : commands
  if (Object.hasOwn(table, event)) return table[event]!(fieldsOf(data), source)
  // The card's target lies one level deeper: `{ data: { type: 'chat', id: '7' } }` asks for a card
  // under any event name that the tables do not know.
  const target = isRecord(data) ? data.data : undefined
  return target ? openCard(target) : { error: `Unknown event:${event}` }
}
