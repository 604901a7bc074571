import { type Clock, systemClock } from './clock'
import { logger } from './logger'

/**
 * What was written and not sent, and what was read while nobody could be told. `sealed`: what a member has left behind for
 * his next time, under no id. `summary`: what the assistant's own pages have summed up.
 */
export type KeptKind = 'draft' | 'message' | 'upload' | 'receipt' | 'sealed' | 'summary'

/**
 * Records of a member that outlive the client, files with their content among them. A failure is logged: whoever writes
 * goes on writing.
 */
export interface KeptRecords {
  /** By id, once they can be read. */
  all: <Value>(kind: KeptKind, member: string) => Promise<Map<string, Value>>
  /** Nothing when it cannot be read. */
  get: <Value>(kind: KeptKind, member: string, id: string) => Promise<Value | undefined>
  /** Of every kind and member. Nothing when it cannot be read. */
  everything: () => Promise<unknown[] | undefined>
  put: (kind: KeptKind, member: string, id: string, value: unknown) => Promise<void>
  remove: (kind: KeptKind, member: string, id: string) => Promise<void>
  /** Drops everything of a member who leaves, but what he leaves sealed. What this page still keeps is dropped, too. */
  forget: (member: string, sealed?: readonly object[]) => Promise<void>
}

const STORE = 'records'

/** A full disk refuses at the very end what it seemed to take. */
const endOf = (transaction: IDBTransaction) =>
  new Promise<void>((done, fail) => {
    transaction.oncomplete = () => done()
    transaction.onabort = () => fail(transaction.error ?? new Error('aborted'))
  })

const open = (factory: IDBFactory) =>
  new Promise<IDBDatabase>((done, fail) => {
    const request = factory.open('unsent', 1)
    request.onupgradeneeded = () => request.result.createObjectStore(STORE)
    request.onsuccess = () => done(request.result)
    request.onerror = () => fail(request.error ?? new Error('no answer'))
  })

/** Keys are [member, kind, id]; an empty list comes after every text. */
const rangeOf = (...start: string[]) => IDBKeyRange.bound(start, [...start, []])

type Ask<Answer> = (store: IDBObjectStore) => IDBRequest<Answer>
type Write = (store: IDBObjectStore) => unknown

/** After so long a disk that was full may have room again. */
const patience = 10_000

/** Nothing is lost to a disk that is full for a while: what it did not take, or not tell, is asked for again. */
export function diskRecords(factory: IDBFactory, clock: Clock = systemClock): KeptRecords {
  let opened: Promise<IDBDatabase> | undefined
  const left = new Set<string>()
  /** The newest of what is not on the disk yet, by member, kind and id. */
  const owed = new Map<string, Write>()

  async function use<Asked>(mode: IDBTransactionMode, ask: (store: IDBObjectStore) => Asked) {
    const own = (opened ??= open(factory))
    try {
      const transaction = (await own).transaction(STORE, mode)
      const end = endOf(transaction)
      const asked = ask(transaction.objectStore(STORE))
      await end
      return asked
    } catch (error) {
      // one that could not be opened, or was closed by the browser, does not come back by itself
      if (opened === own) opened = undefined
      void own.then(database => database.close()).catch(() => {})
      logger.error({ message: '未发送内容读写失败', extra: { mode, error } })
      throw error
    }
  }

  const pause = () => new Promise<void>(done => void clock.after(patience, done))

  async function read<Answer>(ask: Ask<Answer>): Promise<Answer> {
    for (;;) {
      try {
        return (await use('readonly', ask)).result
      } catch {
        await pause()
      }
    }
  }

  const readOnce = <Answer>(ask: Ask<Answer>) =>
    use('readonly', ask).then(
      ({ result }) => result,
      () => undefined,
    )

  /** Whether the disk has it, or something newer is to come. */
  async function settle(key: string, ask: Write) {
    if (owed.get(key) !== ask) return true
    try {
      await use('readwrite', ask)
    } catch (error) {
      // no disk takes what cannot be copied
      if ((error as Error).name !== 'DataCloneError') return false
    }
    if (owed.get(key) === ask) owed.delete(key)
    return true
  }

  async function write(parts: string[], ask: Write) {
    const key = JSON.stringify(parts)
    owed.set(key, ask)
    if (await settle(key, ask)) return
    // nobody waits for a full disk
    void (async () => {
      do await pause()
      while (!(await settle(key, ask)))
    })()
  }

  return {
    async all<Value>(kind: KeptKind, member: string) {
      const range = rangeOf(member, kind)
      const [keys, values] = await Promise.all([
        read(store => store.getAllKeys(range)),
        read(store => store.getAll(range) as IDBRequest<Value[]>),
      ])
      const ids = keys.map(key => String((key as string[])[2]))
      return new Map(values.map((value, index) => [ids[index]!, value]))
    },
    get: <Value>(kind: KeptKind, member: string, id: string) =>
      readOnce(store => store.get([member, kind, id]) as IDBRequest<Value | undefined>),
    everything: () => readOnce(store => store.getAll()),
    async put(kind, member, id, value) {
      if (!left.has(member)) await write([member, kind, id], store => store.put(value, [member, kind, id]))
    },
    remove: (kind, member, id) => write([member, kind, id], store => store.delete([member, kind, id])),
    async forget(member, sealed = []) {
      left.add(member)
      for (const key of owed.keys()) if ((JSON.parse(key) as string[])[0] === member) owed.delete(key)
      await write([member], store => {
        store.delete(rangeOf(member))
        sealed.forEach((one, at) => store.put(one, [member, 'sealed', String(at)]))
      })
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
    async forget(member, sealed = []) {
      for (const key of values.keys()) if (key.startsWith(`${keyOf(member)},`)) values.delete(key)
      sealed.forEach((one, at) => values.set(keyOf(member, 'sealed', String(at)), structuredClone(one)))
    },
  }
}

export const keptRecords: KeptRecords =
  typeof indexedDB === 'undefined' ? memoryRecords() : diskRecords(indexedDB)
