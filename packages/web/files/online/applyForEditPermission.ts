import type { Router } from 'vue-router'
import { $eventbus } from '#common/eventbus'
import { type Fields, fieldsOf, textOf } from '#common/json'
import { lang } from '#common/language'
import { logger } from '#common/logger'
import { htmlEscape } from '#common/text'
import { vuexBridge } from '#common/vuexBridge'
import { KWIMCache } from '#im/cache'
import type { ChatType } from '#im/client'
import { cleanCacheConfirm } from '#web/base'
import { getFileIcon } from '#web/base/fileIcon'

interface Chat {
  id: string
  type: ChatType
}

/** The conversation in which the owner is asked. What stands in none goes to the owner himself. */
function chatOf({ collectionMessage, entity, isChat, fileOwnerId }: Fields): Chat | undefined {
  const favourite = fieldsOf(collectionMessage)
  const favouriteId = textOf(favourite.groupId)
  if (favouriteId) return { id: favouriteId, type: (textOf(favourite.chatType) || 'chat') as ChatType }
  const { id, groupType } = fieldsOf(entity)
  if (id) return { id: textOf(id), type: groupType ? 'groupchat' : 'chat' }
  return isChat && fileOwnerId ? { id: textOf(fileOwnerId), type: 'chat' } : undefined
}

/** A message that asks the owner of a file for the right to change it. */
export function sendApplyFileMessage(file: Fields, { id, type }: Chat): void {
  const fileType = textOf(file.type)
  const fid = textOf(file.fid) || textOf(file.id)
  if (!fileType) {
    logger.warn({ message: '申请文件在线编辑权限缺少type字段', extra: { fid, name: file.name } })
  }
  const fileIco = getFileIcon(fileType === 'rtf' ? '' : fileType)
  const extend = {
    customData: JSON.stringify({ ...file, fid, fileIco }),
    checkQz: '',
    extend_type: 'applyFileMessage',
    forbid_forward: false,
  }
  KWIMCache.getMessageManager().sendTextMessage({
    id,
    type,
    content: '',
    extend: JSON.stringify(extend),
    atuser: [textOf(file.fileOwnerId)],
    spaceId: vuexBridge.getLogonUser()?.qz_id,
    success() {
      $eventbus.$emit('updateDigestList', { id, type })
      $eventbus.$emit('goToLatestMessage', id)
    },
  })
}

/** Offers to ask the owner of a file for the right to change it. */
export function applyForEditPermission(file: Fields, router: Router): void {
  const { collectionMessage, entity: _entity, ...sent } = file
  const chat = chatOf(file)
  cleanCacheConfirm({
    title: lang('提示'),
    message: lang('您暂无本文件编辑权限，如需编辑请联系文件发起人：') + htmlEscape(textOf(file.applyName)),
    noCancel: !chat,
    // in a group everybody sees it
    saveBtnText: chat && lang('发送申请'),
    success() {
      if (!chat) return
      sendApplyFileMessage(sent, chat)
      if (collectionMessage) void router.replace(`/main/im/${chat.id}/${chat.type}/0`)
    },
  })
}
