/*
 * Answers requests to join a space or a group and wishes for a larger group, and asks in one go
 * what became of such wishes. Two factories take the path or the decision and return the function
 * that callers use, so accepting and refusing share their checks and differ in the address alone.
 * Requests that lack a required id go to `refuse` and are never sent.
 */
import { vuexBridge } from '#common/vuexBridge'
import { withQuery } from '../address'
import { call } from '../call'
import { signLegacyApiUrl } from '../legacyInterface'
import type { Id } from '../requestParts'
import { type Callbacks, answer, asItIs, refuse } from './answer'
import type { Session } from './groupReference'

type SpaceRequest = Session & { apply_id?: Id; member_id?: Id } & Callbacks<unknown>

/** Somebody wants to join a space. */
const answerSpaceApply =
  (path: string) =>
  ({ token, sign, apply_id, member_id, ...callbacks }: SpaceRequest) => {
    if (!apply_id || !member_id) return refuse(callbacks)
    // The legacy interface gets its address and body from the signing step, so both must be passed
    // on together.
    const { address, body } = signLegacyApiUrl(path, { token, sign, apply_id, member_id })
    return answer(call.post(address, body), callbacks, asItIs)
  }

export const acceptSpaceApply = answerSpaceApply('/qz/accept')
export const refuseSpaceApply = answerSpaceApply('/qz/refuse')

const group = '/sorrel-ec-link/group/pc'
/**
 * A missing id leaves an empty path segment instead of the text 'undefined'.
 */
const part = (id: Id = '') => encodeURIComponent(id)

type GroupRequest = Session & { gid?: Id; qz_id?: Id; member_id?: Id } & Callbacks<unknown>

/** Somebody wants to join a group. */
const answerGroupApply =
  (decision: string) =>
  ({ gid, qz_id = '', member_id, token, ...callbacks }: GroupRequest) => {
    // Only `gid` is required. Without `qz_id` the path carries 0, since `Number('')` is 0, and no
    // tenant is sent if none is found.
    if (!gid) return refuse(callbacks)
    const qzId = Number(qz_id)
    const tenantId = vuexBridge.getTenantIdOfSpace(qz_id) || undefined
    const path = `${group}/${decision}/${qzId}/${part(gid)}/${part(member_id)}`
    const body = { qzId, gid, memberId: member_id, tenantId }
    return answer(call.post(withQuery(path, { accessToken: token }), body, { tenantId }), callbacks, asItIs)
  }

export const acceptGroupApply = answerGroupApply('acceptApply')
export const refuseGroupApply = answerGroupApply('refuseApply')

/** A group wants room for more members. */
export function answerGroupUpgradeApply({
  gid,
  id,
  accept,
  fromId,
  token,
  ...callbacks
}: Session & { gid?: Id; id?: Id; accept?: boolean; fromId?: Id } & Callbacks<unknown>) {
  if (!gid || !id) return refuse(callbacks)
  // Anything but exactly `true` refuses, a missing `accept` included.
  const path = `${group}/${accept === true ? 'acceptUpgrade' : 'refuseUpgrade'}/${part(gid)}`
  const query = { fromId: fromId || undefined, accessToken: token }
  return answer(call.post(withQuery(path, query), { gid }), callbacks, asItIs)
}

interface UpgradeState {
  gid: string
  fromId?: string
  status: number
}

/** What became of such wishes. The keys come back to the caller. */
export function getGroupApplyStatusBatch<Keys>({
  apply_ids,
  businessKeys,
  success,
  error,
}: {
  apply_ids?: { gid: string; fromId?: string }[]
  businessKeys: Keys
  success: (states: UpgradeState[], businessKeys: Keys) => void
} & Pick<Callbacks, 'error'>) {
  // An empty list isn't missing: it passes this check and is sent.
  if (!apply_ids) return refuse({ error })
  const body = { queryApplyStatusDTOList: apply_ids }
  const reply = call.post<UpgradeState[]>(`${group}/batchGetApplyStatus`, body)
  // `answer` hands over the states alone, so this closure adds the caller's keys, which never
  // travel to the service.
  const tell = (states: UpgradeState[]) => success(states, businessKeys)
  return answer(reply, { error, success: tell }, asItIs<UpgradeState[]>)
}
