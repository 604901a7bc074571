import { shallowRef } from 'vue'
import { fromJson, recordsOf, textOf } from '#common/json'
import type { InternalGroup } from '#http/contactRecords'
import type { ListedGroup } from '#im/cache/groups/records'

/** A group in one of the lists. */
export interface GroupRow {
  id: string
  name: string
  num: number
  labelType?: string | number
  superFlag?: boolean | number
}

/** The row that was clicked last. The client itself may know nothing else of a company's group. */
export const chosenRow = shallowRef<GroupRow>()

const namesInTitle = 5

/** A group without a name goes by those of its first members, without the user's own. */
export function groupDisplayName(
  { name, members }: Pick<ListedGroup, 'name' | 'members'>,
  me: string,
): string {
  if (name) return name
  return recordsOf(fromJson(members ?? ''))
    .filter(member => textOf(member.id) !== me)
    .slice(0, namesInTitle)
    .map(member => textOf(member.name))
    .filter(Boolean)
    .join(',')
}

export const rowOfCached = (group: ListedGroup, me: string): GroupRow => ({
  id: group.id,
  name: groupDisplayName(group, me),
  num: group.numberOfMembers ?? 0,
  labelType: group.groupLabelId ?? '',
  superFlag: group.superFlag ?? false,
})

export const rowOfInternal = (group: InternalGroup): GroupRow => ({
  id: group.imGroupId,
  name: group.groupName,
  num: group.memberNum,
  labelType: group.labelId,
  superFlag: group.superFlag,
})
