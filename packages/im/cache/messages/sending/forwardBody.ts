import { type Fields, copyOf, fieldsOf, fromJson, isRecord, readFields } from '#common/json'
import { MESSAGE_CONTENT_TYPE } from '#im/client'
import type { MessageUpdate } from '../../types'
import { extendForOthers } from '../extend'
import type { IMMessage } from '../message'
import type { FileCopy } from '../records'

const { TEXT, FILE, UNIVERSAL, AUDO } = MESSAGE_CONTENT_TYPE

/** The title of a card that answers somebody in its group. */
const ANSWER = 2

const bodyOf = ({ data }: IMMessage | MessageUpdate) => readFields(data)

/** What was said in a voice message, once it has been written down. */
const transcriptOf = ({ contentType, content }: Fields) =>
  contentType === AUDO ? fieldsOf(content).text : undefined

/** What a message is sent on as: of a voice message its transcript, if there is one. */
export function forwardedType(message: IMMessage | MessageUpdate): number | undefined {
  const body = bodyOf(message)
  return transcriptOf(body) ? TEXT : (body.contentType as number | undefined)
}

/** The file as others get it: the copy that was made for them, and nothing of how it was shown here. */
function forwardedFile(content: Fields, copy?: FileCopy): Fields {
  const { id: _id, fileDigest: _digest, fileIco: _ico, defaultIco: _default, location: _, ...file } = content
  if (!copy) return { ...file, fileSysVersion: 1 }
  const { newFid, newPath, newSize, name, fileext, fileEdit } = copy
  return {
    ...file,
    fileSysVersion: 1,
    fileEdit,
    ...(newFid && { fid: newFid }),
    ...(newPath && { path: newPath, attachId: newPath }),
    ...(newSize && { size: newSize }),
    ...(name && { name }),
    ...(fileext && { type: fileext }),
  }
}

/** A quote and the title of an answer mean nothing in another conversation. */
function forwardedExtend({ extend: given, digiAgent, contentType }: Fields): unknown {
  const extend = typeof given === 'string' ? (fromJson(given) ?? given) : given
  if (!isRecord(extend)) return extend
  const { reply_message: _, ...rest } = extend
  const { titleZone, ...card } = readFields(rest.customData)
  const isAnswer = contentType === UNIVERSAL && Number(fieldsOf(titleZone).type) === ANSWER
  return titleZone && (digiAgent || isAnswer) ? { ...rest, customData: card } : rest
}

/** What a message says when it is sent on, or sent again. Who may see it holds for its own conversation alone. */
export function buildBody(
  message?: IMMessage | MessageUpdate,
  keepMentions = false,
  copy?: FileCopy,
): Record<string, unknown> | undefined {
  if (!message) return
  const data = bodyOf(message)
  const given: Fields = copyOf({ ...data, extend: extendForOthers(data.extend) })
  const { receipt: _receipt, contentType, visibles: _visibles, digiAgent: _agent, atuser, ...body } = given
  const extend = forwardedExtend(given)
  const content = contentType === FILE ? forwardedFile(fieldsOf(body.content), copy) : body.content
  return {
    ...body,
    content: transcriptOf(given) || content,
    ...(extend !== undefined && { extend }),
    ...(keepMentions && atuser !== undefined && { atuser }),
  }
}
