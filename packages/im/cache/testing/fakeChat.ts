import { KWIMManager } from '#im/client'
import type { KWIMChat } from '#im/client'
import { createTestClient } from '#im/client/testing/testClient'

type Operation = (...args: never[]) => unknown
type Name = keyof KWIMChat & string

/** Needs no service. */
const real = ['parseMessageBody', 'getFileUrl', 'getFilePath', 'surroundings', 'managers']

/**
 * The client of member 1001, signed in, on a connection that leads nowhere. Addresses, ids and the reading of messages
 * are the real ones. Whatever would ask the service is noted in `asked` and answered by `answers`, if at all:
 *
 *     fakeChat({ getRecentDigest: ({ success }) => success?.({ list: [] }) })
 */
export function fakeChat(answers: Partial<KWIMChat> = {}) {
  const client = createTestClient()
  client.login()
  const asked: { name: Name; args: unknown[] }[] = []
  const isReal = (name: string) => name in KWIMManager.prototype || real.includes(name)

  const chat = new Proxy(client.chat, {
    get(target, name: Name) {
      const answer = answers[name] as Operation | undefined
      const known = Reflect.get(target, name, target) as Operation | undefined
      if (!answer && (typeof known !== 'function' || isReal(name))) {
        return typeof known === 'function' ? known.bind(target) : known
      }
      return (...args: never[]) => {
        asked.push({ name, args })
        return answer?.(...args)
      }
    },
  })
  return {
    ...client,
    chat,
    answers,
    asked,
    /** The first arguments of the calls of an operation. */
    askedFor: <Asked extends Name>(name: Asked) =>
      asked.flatMap(call => (call.name === name ? [call.args[0]] : [])) as (KWIMChat[Asked] extends (
        first: infer First,
        ...rest: never[]
      ) => unknown
        ? First
        : unknown)[],
  }
}
