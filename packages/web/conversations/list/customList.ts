import { type Digest, KWIMCache } from '#im/cache'
import { isAllowed } from '#im/cache/digests/filters'
import { isStuck } from '#im/cache/digests/order'

const newestFirst = (entries: Digest[]) =>
  [...new Set(entries)].toSorted((one, other) => other.sortTime - one.sortTime)

/** The public accounts of a group, also those that lie in folds. */
const accountsOf = (members: Record<string, string>) =>
  KWIMCache.getDigestManager()
    .getPubaccountList()
    .filter(({ id }) => members[id])
    .filter(isAllowed)

/** The conversations that the user has put into a group, by id. */
export function customList(members: Record<string, string>): Digest[] {
  const found = KWIMCache.getDigestManager().getCustomList(members)
  if (found.length === Object.keys(members).length) return found
  const all = [...found, ...accountsOf(members)]
  return [...newestFirst(all.filter(isStuck)), ...newestFirst(all.filter(entry => !isStuck(entry)))]
}

/** The groups that carry a label of the company's. */
export function labelledList(code: string | number): Digest[] {
  const digests = KWIMCache.getDigestManager()
  const label = digests.getLabelCate()[code]
  return label ? digests.getListByLabel(label.id) : []
}
