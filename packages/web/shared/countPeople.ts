import { isRobot } from '#common/ids'
import type { IMGroup } from '#im/cache/groups/group'

/** How many people a group has, also while not all of them are in memory. */
export const countPeople = (group: IMGroup): number =>
  group.length < group.numberOfMembers
    ? group.numberOfMembers - group.robotNum
    : group.array.filter(({ id }) => !isRobot(id)).length
