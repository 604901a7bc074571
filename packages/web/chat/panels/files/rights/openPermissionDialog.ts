import { KWIMCache, type Peer } from '#im/cache'
import { IMGroup } from '#im/cache/groups/group'
import { launch } from '#web/base'
import { fileChatOf } from '../fileChat'
import PermissionDialog from './PermissionDialog.vue'

/** Shows who may do what with a file or folder of a conversation, and lets the user change it. */
export function openPermissionDialog({
  entity,
  fid,
  title,
  entityType,
}: {
  entity: object
  fid: string
  title: string
  entityType?: number
}): void {
  const peer = entity as Peer
  const known = KWIMCache.getGroupManager().get(peer.id) ?? peer
  const type = known instanceof IMGroup ? 'groupchat' : 'chat'
  const chat = fileChatOf({ id: peer.id, type, entity: known })
  const container = document.querySelector('.KW-container') ?? undefined
  launch(PermissionDialog, { chat, fid, title, entityType }, { container })
}
