import type { DBManager } from '#im/database'

type Operation = (...args: never[]) => unknown

export type DatabaseAnswers = { [Family in keyof DBManager]?: Partial<DBManager[Family]> }

/**
 * A database that notes what is read and written, by "family.operation". It answers what it is told to, and else
 * nothing:
 *
 *     fakeDatabase({ digest: { getDigest: async () => [] } })
 */
export function fakeDatabase(answers: DatabaseAnswers = {}) {
  const calls: { name: string; args: unknown[] }[] = []
  const operation = (family: keyof DBManager, name: string) =>
    async function call(...args: never[]) {
      calls.push({ name: `${family}.${name}`, args })
      const answer = (answers[family] as Record<string, Operation> | undefined)?.[name]
      return answer?.(...args)
    }
  const operationsOf = (family: keyof DBManager) =>
    new Proxy({}, { get: (_, name: string) => operation(family, name) })
  const database = new Proxy({} as DBManager, {
    get: (_, family: keyof DBManager) => operationsOf(family),
  })
  return {
    database,
    answers,
    calls,
    /** The first arguments of the calls of an operation. */
    callsOf: (name: string) => calls.flatMap(call => (call.name === name ? [call.args[0]] : [])),
  }
}
