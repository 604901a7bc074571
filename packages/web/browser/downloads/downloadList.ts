import type { DownloadRecord } from '#common/browserDownloads'
import { storage, storageKeys, storageKeyStarts } from '#common/storage'
import { settingsByMember } from '#common/storedSettings'
import { vuexBridge } from '#common/vuexBridge'
import type { DownloadItem } from '#constant/records'

export const longest = 200

const stored = ({
  id,
  name,
  url,
  savePath,
  mime,
  total,
  received,
  state,
  time,
}: DownloadItem): DownloadItem => ({ id, name, url, savePath, mime, total, received, state, time })

/** Where the list of the member lies. Addresses may hold his tokens, so nobody else gets to see it. */
export const ownKey = () => storageKeyStarts.browserDownloads + (vuexBridge.getLogonUser()?.member_id ?? '')

/** A list from the time when there was one for all: his, if nobody else has used the computer. */
export function adoptSharedList() {
  const shared = storage.get(storageKeys.sharedDownloads)
  if (!shared) return
  storage.remove(storageKeys.sharedDownloads)
  if (Object.keys(settingsByMember()).length < 2 && !storage.get(ownKey())) storage.set(ownKey(), shared)
}

export function readDownloads(value: unknown = storage.get(ownKey())): DownloadItem[] {
  return Array.isArray(value) ? (value as DownloadItem[]).filter(item => item?.id) : []
}

export const writeDownloads = (list: readonly DownloadRecord[]) =>
  storage.set(ownKey(), list.slice(0, longest).map(stored))

/** A new record goes to the front, a known one keeps its place. */
export function put(list: readonly DownloadRecord[], record: DownloadRecord): DownloadRecord[] {
  const isKnown = list.some(({ id }) => id === record.id)
  if (isKnown) return list.map(each => (each.id === record.id ? { ...each, ...record } : each))
  return [{ exists: true, ...record }, ...list].slice(0, longest)
}

/**
 * Several browser windows keep one list. Of its own downloads this window knows best, of all others the store: what is
 * missing there was removed in another window.
 */
export function merge(
  list: readonly DownloadRecord[],
  inStore: readonly DownloadItem[],
  { own, removed }: { own: ReadonlySet<string>; removed: ReadonlySet<string> },
): DownloadRecord[] {
  const foreign = new Map(
    inStore.filter(({ id }) => !own.has(id) && !removed.has(id)).map(item => [item.id, item]),
  )
  const known = list.flatMap(record => {
    if (own.has(record.id)) return [record]
    const newest = foreign.get(record.id)
    foreign.delete(record.id)
    return newest ? [{ ...record, ...newest }] : []
  })
  if (!foreign.size) return known
  return [...known, ...foreign.values()].toSorted((a, b) => b.time - a.time).slice(0, longest)
}
