/*
 * Sends a message on to the chats the user picks. Control enters at forward, which has files
 * checked first and then takes one of two ways: a merged record goes out as one request for all
 * its receivers, while other messages are sent to each target through sendOn. The check comes
 * before the picker, so a refused file never gets as far as choosing receivers.
 */
import { fieldsOf, textOf } from '#common/json'
import { lang } from '#common/language'
import { pageActions } from '#common/pageActions'
import type { IMMessage } from '#im/cache/messages/message'
import { MESSAGE_CONTENT_TYPE } from '#im/client'
import { Toast, cleanCacheConfirm } from '#web/base'
import { tellReached } from '#web/shared/forwarding/forwardToast'
import { sendToEach } from '#web/shared/forwarding/sendToEach'
import { sentText } from '#web/shared/forwarding/sentText'
import { sendOn } from '../sendOn'

async function forwardMessage(message: IMMessage) {
  const targets = await pageActions.pickForwardTargets(sentText(message))
  const reached = await sendToEach(targets, target => sendOn(message, target))
  // Picking nobody is no failure and stays silent. The toast is for the case where targets were
  // picked and not one was reached.
  if (targets.length && !reached.length) Toast(lang('转发失败'))
}

async function forwardRecord(message: IMMessage) {
  const members = await pageActions.pickForwardTargets(sentText(message))
  if (!members.length) return
  const { id, from: entity, data, messages = [] } = message
  const request = { members, messages, entity, title: textOf(data.title), id }
  await tellReached(await pageActions.mergeForwardWithFiles(request))
}

/** Files are sent on only when the file service allows it; of a record none may be refused. */
async function mayForward({ data, from, messages = [] }: IMMessage, entityType?: number) {
  // A file is judged by its own content, a record by the files directly among its messages, each
  // with the id of the message that holds it.
  const isFile = data.contentType === MESSAGE_CONTENT_TYPE.FILE
  const files = messages.filter(inner => inner.data.contentType === MESSAGE_CONTENT_TYPE.FILE)
  try {
    await pageActions.validateFilesForAction({
      toValidateData: isFile
        ? data.content
        : files.map(file => ({ ...fieldsOf(file.data.content), id: file.id })),
      action: '转发',
      qz_id: from && 'spaceId' in from ? from.spaceId : undefined,
      entityType,
      showAlert: isFile,
    })
    return true
  } catch (refusal) {
    // A rejection blocks the forwarding whatever it holds; the question box appears only when a
    // reason can be read from it.
    const reason = textOf(fieldsOf(fieldsOf(refusal).permissionInfo).fullDenyMsg)
    if (reason) cleanCacheConfirm({ title: lang('提示'), message: lang(reason), noCancel: true })
    return false
  }
}

export async function forward(message: IMMessage, entityType?: number) {
  const { FILE, MERGEFORWARD } = MESSAGE_CONTENT_TYPE
  const { contentType } = message.data
  const hasFiles = contentType === FILE || contentType === MERGEFORWARD
  if (hasFiles && !(await mayForward(message, entityType))) return
  await (contentType === MERGEFORWARD ? forwardRecord(message) : forwardMessage(message))
}
