import { logger } from './logger'

/** What was written and not sent. */
export type KeptKind = 'draft' | 'message' | 'upload'

/**
 * Records of a member that outlive the client, files with their content among them. A failure is logged: whoever writes
 * goes on writing.
 */
export interface KeptRecords {
  /** By id. */
  all: <Value>(kind: KeptKind, member: string) => Promise<Map<string, Value>>
  get: <Value>(kind: KeptKind, member: string, id: string) => Promise<Value | undefined>
  /** Of every kind and member. Nothing when it cannot be read. */
  everything: () => Promise<unknown[] | undefined>
  put: (kind: KeptKind, member: string, id: string, value: unknown) => Promise<void>
  remove: (kind: KeptKind, member: string, id: string) => Promise<void>
  /** Drops everything of a member who leaves. What this page still keeps for him is dropped, too. */
  forget: (member: string) => Promise<void>
}

const STORE = 'records'

const answerOf = <Answer>(request: IDBRequest<Answer>) =>
  new Promise<Answer>((done, fail) => {
    request.onsuccess = () => done(request.result)
    request.onerror = () => fail(request.error ?? new Error('no answer'))
  })

function open(factory: IDBFactory) {
  const request = factory.open('unsent', 1)
  request.onupgradeneeded = () => request.result.createObjectStore(STORE)
  return answerOf(request)
}

/** Keys are [member, kind, id]; an empty list comes after every text. */
const rangeOf = (...start: string[]) => IDBKeyRange.bound(start, [...start, []])

function diskRecords(factory: IDBFactory): KeptRecords {
  let opened: Promise<IDBDatabase> | undefined
  const left = new Set<string>()

  async function use<Answer>(
    mode: IDBTransactionMode,
    ask: (store: IDBObjectStore) => IDBRequest<Answer>,
  ): Promise<Answer | undefined> {
    try {
      opened ??= open(factory)
      return await answerOf(ask((await opened).transaction(STORE, mode).objectStore(STORE)))
    } catch (error) {
      logger.error({ message: '未发送内容读写失败', extra: { mode, error } })
      return undefined
    }
  }

  return {
    async all<Value>(kind: KeptKind, member: string) {
      const range = rangeOf(member, kind)
      const [keys = [], values = []] = await Promise.all([
        use('readonly', store => store.getAllKeys(range)),
        use('readonly', store => store.getAll(range) as IDBRequest<Value[]>),
      ])
      const ids = keys.map(key => String((key as string[])[2]))
      return new Map(values.map((value, index) => [ids[index]!, value]))
    },
    get: <Value>(kind: KeptKind, member: string, id: string) =>
      use('readonly', store => store.get([member, kind, id]) as IDBRequest<Value | undefined>),
    everything: () => use('readonly', store => store.getAll()),
    async put(kind, member, id, value) {
      if (!left.has(member)) await use('readwrite', store => store.put(value, [member, kind, id]))
    },
    async remove(kind, member, id) {
      await use('readwrite', store => store.delete([member, kind, id]))
    },
    async forget(member) {
      left.add(member)
      await use('readwrite', store => store.delete(rangeOf(member)))
    },
  }
}

/** Stands in where a page or a test has no disk. */
export function memoryRecords(): KeptRecords {
  const values = new Map<string, unknown>()
  const keyOf = (...parts: string[]) => JSON.stringify(parts).slice(0, -1)
  return {
    async all<Value>(kind: KeptKind, member: string) {
      const found = [...values].filter(([key]) => key.startsWith(`${keyOf(member, kind)},`))
      return new Map(found.map(([key, value]) => [JSON.parse(`${key}]`)[2] as string, value as Value]))
    },
    get: async <Value>(kind: KeptKind, member: string, id: string) =>
      values.get(keyOf(member, kind, id)) as Value | undefined,
    everything: async () => [...values.values()],
    put: async (kind, member, id, value) => void values.set(keyOf(member, kind, id), structuredClone(value)),
    remove: async (kind, member, id) => void values.delete(keyOf(member, kind, id)),
    async forget(member) {
      for (const key of values.keys()) if (key.startsWith(`${keyOf(member)},`)) values.delete(key)
    },
  }
}

export const keptRecords: KeptRecords =
  typeof indexedDB === 'undefined' ? memoryRecords() : diskRecords(indexedDB)
