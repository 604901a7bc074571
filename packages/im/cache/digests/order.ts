import type { BaseList } from '#im/client'
import type { Digest } from '../types'

/** The newest first. */
const byTime = (one: Digest, other: Digest) => other.sortTime - one.sortTime

/** Puts the entry where its time says, and behind others of the same time. */
export const placeInOrder = (list: BaseList<Digest>, id: string, entry: Digest) =>
  list.setInOrder(id, entry, byTime)

/** Conversations are muted by their other side, which may be a device that can be neither. */
export const isMuted = (entry: Digest) =>
  [entry, entry.from].some(side => Boolean(side && 'mute' in side && side.mute))
export const isStuck = ({ from }: Digest) => Boolean(from && 'stick' in from && from.stick)

/** Entries on top of a list, and the others. */
export interface Halves {
  readonly stickList: BaseList<Digest>
  readonly normalList: BaseList<Digest>
}

/** Puts the entry into its half. */
export function placeEntry({ stickList, normalList }: Halves, id: string, entry: Digest): void {
  const [half, other] = isStuck(entry) ? [stickList, normalList] : [normalList, stickList]
  placeInOrder(half, id, entry)
  other.remove(id)
}

export function removeEntry({ stickList, normalList }: Halves, id: string): void {
  stickList.remove(id)
  normalList.remove(id)
}

/** Pins the other side of a conversation, or no longer. */
export function stickPeer({ from }: Digest, stick?: boolean): void {
  if (typeof stick === 'boolean' && from && 'build' in from) void from.build({ stick })
}
