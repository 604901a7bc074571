import { type ForwardTarget } from '#common/actions/forwarding'
import { debounceCall } from '#common/calls'
import { favType } from '#common/constants'
import { fieldsOf, textOf } from '#common/json'
import { favTypeToContentType } from '#common/messageText'
import { pageActions } from '#common/pageActions'
import { KWIMCache } from '#im/cache'
import { type ChatType, MESSAGE_CONTENT_TYPE } from '#im/client'
import { Toast } from '#web/base'
import { copyFile } from '#web/shared/forwarding/copyFile'
import { tellReached } from '#web/shared/forwarding/forwardToast'
import { type Favourite } from '../favourite'
import { messagesOf } from '../record'
import { mayUse } from './mayUse'

/** The answers of several conversations come one soon after the other. */
const pause = 300

/** Says whether the conversation got it. */
async function sendTo(target: ForwardTarget, { kind, data, content, group }: Favourite): Promise<boolean> {
  const copy = kind === String(favType.file) ? await copyFile(content, target, group) : undefined
  // a share of the library becomes the file that it has led to
  const contentType = copy
    ? MESSAGE_CONTENT_TYPE.FILE
    : Number(data.contentType) || favTypeToContentType(kind)
  return new Promise(resolve =>
    KWIMCache.getMessageManager().forwardMessage(
      {
        message: { data: { ...data, contentType } },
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
  const targets = await pageActions.pickForwardTargets()
  if (!targets.length) return
  if (favourite.kind === String(favType.merge)) return forwardRecord(favourite, targets)
  const reached: ForwardTarget[] = []
  const tellUser = debounceCall(() => void tellReached(reached), pause)
  async function send(target: ForwardTarget) {
    if (!(await sendTo(target, favourite))) return
    reached.push(target)
    pageActions.sendForwardNote(target).catch(() => {})
    tellUser()
  }
  await Promise.all(
    targets.map(target => send(target).catch((error: unknown) => Toast(textOf(fieldsOf(error).message)))),
  )
}
