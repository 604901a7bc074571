import type { Fields } from '#common/json'
import { panelBridge } from './bridge'
import { mobileClient } from './mobile/client'

const plain = (value: unknown): unknown => (value instanceof Error ? value.message : value)

/** Writes into the client's log, through the panel. Errors go by their text. On a phone they are for the console. */
const write = (level: string) => (message: string, extra?: Fields) => {
  if (extra?.error && mobileClient()) reportError(extra.error)
  const more = extra && Object.fromEntries(Object.entries(extra).map(([name, value]) => [name, plain(value)]))
  void panelBridge()
    ?.logger({ level, data: more ? [message, more] : [message] })
    .catch(() => {})
}

export const logger = { info: write('info'), warn: write('warn'), error: write('error') }
