/*
 * Opens the assistant in a panel beside the chat, ready for questions about one file. The service
 * is first asked for the staff id of the assistant, and the event bus then carries it along with
 * the file and message.
 */
import { $eventbus } from '#common/eventbus'
import { lang } from '#common/language'
import { vuexBridge } from '#common/vuexBridge'
import { isError, serviceApi } from '#http'
import type { IMMessage } from '#im/cache/messages/message'
import { type ChatFileRecord, groupOf } from './fileRecord'

/** Lets the assistant that has summed a file up answer questions about it, beside the chat. */
export async function openSecretary(message: IMMessage, { fid, name: fileName, fileDigest }: ChatFileRecord) {
  const group = groupOf(message)
  const reply = await serviceApi.file.queryAssistantStaffId({ ytenantId: group?.ytenantId })
  // Without a staff id nothing is opened.
  if (isError(reply)) return
  // Undefined where the message is not in a group; the spread below then leaves `groupInfo` out
  // altogether.
  const groupInfo = group && {
    imGroupId: group.id,
    gid: group.gid,
    groupName: group.name,
    tenantId: group.ytenantId || group.space?.tenantId,
  }
  $eventbus.$emit('openLightApp', {
    sourceId: 'secretary',
    openType: 'slide',
    param: {
      scene: 'DocumentAnswer',
      staffId: reply.assistantStaffId,
      messageId: message.id,
      minUnreadSessionVersion: message.sessionVersion,
      modal: true,
      tenantId: vuexBridge.getTenantId(),
      extendParams: {
        fileInfo: { fid, fileName, digest: lang(fileDigest) },
        ...(groupInfo && { groupInfo }),
      },
    },
  })
}
