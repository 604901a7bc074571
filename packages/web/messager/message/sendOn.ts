import { type ForwardTarget } from '#common/actions/forwarding'
import { fieldsOf, textOf } from '#common/json'
import { pageActions } from '#common/pageActions'
import { vuexBridge } from '#common/vuexBridge'
import { KWIMCache } from '#im/cache'
import type { IMMessage } from '#im/cache/messages/message'
import type { FileCopy } from '#im/cache/messages/records'
import { type ChatType, MESSAGE_CONTENT_TYPE } from '#im/client'
import { relayOf, relayText } from './content/relay'

/** The file service makes a copy for each conversation, so that its members may open it. */
async function copyFile({ data, from }: IMMessage, target: ForwardTarget): Promise<FileCopy> {
  const fileEdit = Boolean(vuexBridge.getLogonUser()?.permission)
  const fid = textOf(fieldsOf(data.content).fid)
  if (!fid) return { fileEdit }
  const { fromFidData } = await pageActions.forwardFile({ target, source: from, fids: [fid] })
  const copy = fromFidData?.[fid]
  if (!copy) return { fileEdit }
  const { fid: newFid, filepath: newPath, filesize: newSize, filename: name, fileext } = copy
  return { newFid, newPath, newSize, name, fileext, fileEdit }
}

/** Sends a message on to a conversation. Says whether it got there; what the file service refuses rejects. */
export async function sendOn(message: IMMessage, target: ForwardTarget): Promise<boolean> {
  const isFile = message.data.contentType === MESSAGE_CONTENT_TYPE.FILE
  const copy = isFile ? await copyFile(message, target) : undefined
  return new Promise(resolve => {
    const request = {
      id: message.id,
      to: target.id || target.member_id || '',
      type: (target.type || 'chat') as ChatType,
      success: () => resolve(true),
      error: () => resolve(false),
    }
    KWIMCache.getMessageManager().forwardMessage(request, copy)
  })
}

/** A relay belongs to its group: elsewhere it is the text that it shows. One without a text stays. */
export function sendOnAsText(message: IMMessage, target: ForwardTarget): Promise<boolean> {
  const relay = relayOf(message)
  if (!relay) return sendOn(message, target)
  const content = relayText(relay).trim() || textOf(message.data.content).trim()
  if (!content) return Promise.resolve(false)
  return new Promise(resolve => {
    void KWIMCache.getMessageManager().sendMessage({
      to: target.id || target.member_id || '',
      type: (target.type || 'chat') as ChatType,
      dateline: message.dateline,
      contentType: MESSAGE_CONTENT_TYPE.TEXT,
      body: { content },
      success: () => resolve(true),
      error: () => resolve(false),
    })
  })
}
