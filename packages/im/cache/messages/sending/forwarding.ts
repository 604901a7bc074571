/*
 * Sends on what exists already, be it a message or a file that lies with the service. Each sender
 * first checks that it has a target and a source, answers `error` at once if not, and otherwise
 * ends in the message manager's `sendMessage`, which reports the outcome through the same
 * callbacks.
 */
import { IMFile, MESSAGE_CONTENT_TYPE } from '#im/client'
import { KWIMCache } from '../../cache'
import { buildBody, forwardedType } from './forwardBody'
import type { MessageSending } from '../records'

type Forwarding = Pick<
  MessageSending,
  'buildBody' | 'forwardMessage' | 'forwardFileMessage' | 'sendShareFileMessage'
>

/** Sending on what is there already: messages, and files that lie with the service. */
export const forwarding = (): Forwarding => ({
  buildBody,

  /** The message travels with its time until the service has taken it. One that was taken back meanwhile goes nowhere. */
  forwardMessage({ id, message: given, newId, to, type, retry, success, error }, file) {
    const messages = KWIMCache.getMessageManager()
    // The cached message goes before the given one, so that a revocation since the choice is
    // noticed by the check below.
    const message = (id && messages.get(id)) || given
    // A voice message with a transcript gets the text type here, while `buildBody` makes the
    // transcript its content. Type and body must come from the same message to agree.
    const contentType = message && forwardedType(message)
    if (!to || !message || contentType === MESSAGE_CONTENT_TYPE.REVOCATION) return error?.()
    void messages.sendMessage({
      id: newId,
      to,
      type,
      dateline: message.dateline,
      contentType,
      body: buildBody(message, retry, file),
      success,
      error,
    })
  },

  forwardFileMessage({ to, id, fid, type, name, size, extend, success, error }, copy) {
    if (!to || !(id || fid)) return error?.()
    const content = new IMFile({ name, size, fid, fileSysVersion: 1 })
    if (copy) {
      const { newFid, newPath, newSize, fileEdit } = copy
      content.build({ fid: newFid, path: newPath, size: newSize, fileEdit })
    }
    const contentType = MESSAGE_CONTENT_TYPE.FILE
    void KWIMCache.getMessageManager().sendMessage({ to, type, extend, content, contentType, success, error })
  },

  sendShareFileMessage({ to, type, extend, success, error, ...file }) {
    // Here `fid` is indispensable, whereas `forwardFileMessage` goes on with either `id` or `fid`.
    if (!to || !file.fid) return error?.()
    const { fid, name, path, size, fileShareCode, fileEdit } = file
    const content = new IMFile({ fid, name, path, size, fileShareCode, fileEdit, fileSysVersion: 1 })
    const contentType = MESSAGE_CONTENT_TYPE.SHAREFILE
    void KWIMCache.getMessageManager().sendMessage({ to, type, extend, content, contentType, success, error })
  },
})
