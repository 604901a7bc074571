import type { Call } from '../../http/call'
import { Refusal } from '../../http/reply'
import type { Group } from '../../im/groups'

/** The group that a request names by its messaging id or by its portal number. */
export function groupOf(call: Call): Group {
  const { groups, addresses } = call.backend.messenger
  const imId = addresses.id(call.text('imGroupId'))
  const group = (imId && groups.get(imId)) || groups.byGid(Number(call.text('gid') || call.text('groupId')))
  if (!group) throw new Refusal(404, '群不存在')
  return group
}
