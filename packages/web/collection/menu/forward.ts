import type { ForwardTarget } from '#common/actions/forwarding'
import { favType } from '#common/constants'
import { textOf } from '#common/json'
import { favTypeToContentType } from '#common/messageText'
import { pageActions } from '#common/pageActions'
import { KWIMCache } from '#im/cache'
import { type ChatType, MESSAGE_CONTENT_TYPE } from '#im/client'
import { copyFile } from '#web/shared/forwarding/copyFile'
import { tellReached } from '#web/shared/forwarding/forwardToast'
import { relayOf, relayText } from '#web/shared/forwarding/relay'
import { sendToEach } from '#web/shared/forwarding/sendToEach'
import type { Favourite } from '../favourite'
import { messagesOf } from '../record'
import { mayUse } from './mayUse'

/** Says whether the conversation got it. */
async function sendTo(target: ForwardTarget, { kind, data, content, group }: Favourite): Promise<boolean> {
  const copy = kind === String(favType.file) ? await copyFile(content, target, group) : undefined
  // a share of the library becomes the file that it has led to
  const contentType = copy
    ? MESSAGE_CONTENT_TYPE.FILE
    : Number(data.contentType) || favTypeToContentType(kind)
  // a relay belongs to its group: elsewhere it is the text that it shows
  const relay = relayOf({ data })
  const body = relay ? { content: relayText(relay).trim() || textOf(data.content) } : data
  return new Promise(resolve =>
    KWIMCache.getMessageManager().forwardMessage(
      {
        message: { data: { ...body, contentType } },
        to: target.id || target.member_id || '',
        type: (target.type || 'chat') as ChatType,
        success: () => resolve(true),
        error: () => resolve(false),
      },
      copy,
    ),
  )
}

async function forwardRecord(favourite: Favourite, members: ForwardTarget[]) {
  const { group: entity, data, saved } = favourite
  const messages = messagesOf(favourite)
  const request = { members, messages, entity, title: textOf(data.title), id: saved.objId }
  const reached = await pageActions.mergeForwardWithFiles(request)
  if (reached.length) await tellReached(reached)
}

/** Sends a favourite to whom the user chooses. The toast counts those who got it. */
export async function forward(favourite: Favourite): Promise<void> {
  if (!(await mayUse(favourite, '转发'))) return
  const targets = await pageActions.pickForwardTargets(textOf(favourite.saved.content))
  if (!targets.length) return
  if (favourite.kind === String(favType.merge)) return forwardRecord(favourite, targets)
  await sendToEach(targets, target => sendTo(target, favourite))
}
