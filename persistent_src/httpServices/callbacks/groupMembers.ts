/*
 * Changes who belongs to a group and who manages it. Each request names the group through
 * `groupFields` and its session through `sessionQuery`, and ends in `answer`, or in `refuse` when
 * a needed id is missing. Adding members is the special case: it asks for the full response and
 * reads the envelope itself in `readInvitation`, since the caller needs the message of a success
 * too.
 */
import { fieldsOf } from '#common/json'
import { call } from '../call'
import { reportTokenExpired } from '../hooks'
import type { FullResponse } from '../plainHttp'
import { isSuccessCode, readReply } from '../reply'
import { filled } from '../requestParts'
import { ServiceError, isError } from '../serviceError'
import { type Callbacks, answer, asItIs, refuse } from './answer'
import { type GroupReference, groupFields, sessionQuery } from './groupReference'

interface Invitation extends GroupReference {
  /**
   * Sent as `memberIdList`, but not enough alone: `addGroupMembers` refuses unless one of the two
   * lists below has an entry.
   */
  members?: string[]
  /** Ids of the unified identity: people, and assistants. */
  vltUserIdList?: string[]
  assistantUserList?: string[]
  securityKey?: string
  /** The message in which somebody asked for the invitation. */
  messageId?: string
  messageContent?: string
}

/** The reply with its envelope: its `message` is for the user, also when all went well. */
export interface InvitationReply {
  code?: number | string
  message?: string
  [field: string]: unknown
}

const group = '/sorrel-ec-link/group/pc'

/** Some replies lie in an envelope of their own inside the common one. What has no code is no reply. */
function readInvitation({ data, status }: FullResponse): InvitationReply | ServiceError {
  const request = { url: `${group}/addMembers`, method: 'POST' }
  // Reporting the expired token does not end the reading; the reply is still judged below and
  // returned.
  if (readReply(data, status, request).expired) reportTokenExpired({ data, url: request.url })
  const envelope: InvitationReply = fieldsOf(data)
  const inner: InvitationReply = fieldsOf(envelope.data)
  // The inner envelope counts if the outer one succeeded and the inner has a code. An outer
  // failure stands whatever `data` holds, and plain data without a code leaves the outer envelope
  // as the reply.
  const reply = isSuccessCode(envelope.code) && inner.code !== undefined ? inner : envelope
  if (isSuccessCode(reply.code)) return reply
  // Without a code the HTTP status takes its place, so a bare 502 page gives an error with code
  // 502.
  return new ServiceError({
    code: reply.code ?? status,
    message: String(reply.message || reply.msg || ''),
    response: { ...reply, status },
    request,
  })
}

export async function addGroupMembers(options: Invitation & Callbacks<InvitationReply>) {
  const { to, members, vltUserIdList, assistantUserList, securityKey, messageId, messageContent } = options
  if (!to || !(vltUserIdList?.length || assistantUserList?.length)) return refuse(options)
  const body = {
    ...groupFields(options),
    memberIdList: members,
    vltUserIdList,
    assistantUserList: assistantUserList?.length ? assistantUserList : undefined,
    ...filled({ securityKey, messageId, messageContent }),
  }
  // `fullData` brings the body together with its status, both of which `readInvitation` needs.
  const response = call.post<FullResponse>(`${group}/addMembers`, body, {
    qzId: options.qz_id,
    params: sessionQuery({ token: options.token }),
    option: { fullData: true },
  })
  // A request that failed earlier has no envelope to read and passes through unchanged.
  const reply = response.then(full => (isError(full) ? full : readInvitation(full)))
  return answer(reply, options, asItIs)
}

export async function deleteGroupMember(
  options: GroupReference & { member?: string } & Callbacks<{ id: string; data: string }>,
) {
  const { token, to, member, qz_id: qzId } = options
  if (!to || !member) return refuse(options)
  const request = call.post(
    `${group}/deleteMembers`,
    { ...groupFields(options), memberIdList: [member] },
    { qzId, params: sessionQuery({ token }) },
  )
  // Success gets the group and member from the request, not from the reply, so the caller can tell
  // which removal was done.
  return answer(request, options, () => ({ id: to, data: member }))
}

type AdminChange = GroupReference & { adminIds: string[] } & Callbacks<unknown>

/**
 * `params` comes from the caller because the two actions differ: adding sends just the token,
 * removing sends `sign` as well.
 */
const changeAdmins = (options: AdminChange, action: string, params: object) =>
  answer(
    call.post(
      `${group}/${action}`,
      { ...groupFields(options), memberIdList: options.adminIds },
      { qzId: options.qz_id, params },
    ),
    options,
    asItIs,
  )

export const addGroupAdmins = (options: AdminChange) =>
  changeAdmins(options, 'addAdmins', sessionQuery({ token: options.token }))

export const deleteGroupAdmins = (options: AdminChange) =>
  changeAdmins(options, 'deleteAdmins', sessionQuery(options))
