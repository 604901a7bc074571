import { isClaw } from '#common/ids'
import type { Peer } from '#im/cache'
import { IMGroup } from '#im/cache/groups/group'

/** Where files of a conversation lie: 1 with the enterprise, 2 with the user. */
export function entityTypeOf({ id, type }: { id: string; type: string }, entity?: Peer): 1 | 2 | undefined {
  if (type === 'chat' || isClaw(id)) return 2
  if (!(entity instanceof IMGroup)) return
  return entity.isTenantGroup() ? 1 : 2
}
