import type { MemberPickerResult } from '#common/hostedPages'
import { normalizeSelectedMembers } from '#web/shared/forwarding/targets'

/** A conversation or a person that the user picked. */
export interface Picked {
  id: string
  type: string
  name: string
  vltUserId?: string
}

/** What the member picker answered, for the chip. What has no id cannot be looked for. */
export const pickedFrom = (result: MemberPickerResult): Picked[] =>
  normalizeSelectedMembers(result).flatMap(({ memberId, imGroupId, type, name, groupName, vltUserId }) => {
    const id = memberId || imGroupId
    return id
      ? { id, type: type ?? 'chat', name: name || groupName || '', ...(vltUserId && { vltUserId }) }
      : []
  })

const lists = ['members', 'groups', 'collaborationGroups'] as const

/** The picker's answer without one entry, so that it is not ticked the next time. */
export function withoutPicked(result: MemberPickerResult, id: string): MemberPickerResult {
  const isOther = (record: Record<string, unknown>) =>
    String(record.memberId) !== id && String(record.imGroupId ?? record.id) !== id
  const left = lists.flatMap(name => {
    const records = result[name]?.filter(isOther)
    return records?.length ? [[name, records]] : []
  })
  return Object.fromEntries(left) as MemberPickerResult
}
