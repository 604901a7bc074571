/*
 * Looks up, creates, changes, leaves, hands over and dissolves groups over HTTP and reports
 * through the caller's callbacks. Each function starts a request and passes the pending promise to
 * `answer`, together with the options that hold the callbacks and a function that shapes the
 * result. Leaving, handing over and dissolving are refused before anything is sent when `to` is
 * missing, and their results repeat the caller's own values because the reply isn't read.
 */
import { call } from '../call'
import type { GroupDetails } from '../contactRecords'
import { type Id, filled } from '../requestParts'
import { type Callbacks, answer, asItIs, refuse } from './answer'
import { type GroupReference, type Session, groupFields, sessionQuery } from './groupReference'

const group = '/sorrel-ec-link/group/pc'

export const getGroupInfoById = ({
  gid,
  ...options
}: Session & { gid: Id } & Callbacks<GroupDetails & { imGroupId: string }>) =>
  answer(
    call.get<GroupDetails & { imGroupId: string }>(
      `${group}/getInfo/${encodeURIComponent(gid)}`,
      sessionQuery(options),
    ),
    options,
    asItIs,
  )

interface NewGroup extends Session {
  memberId?: Id
  name?: string
  groupLogo?: string
  fid?: string
  groupType?: number | string
  qz_id?: Id
  description?: string
  /** 0: new members need an approval. */
  grade?: number
  public?: boolean | number
  assistantList?: string[]
  memberIdList?: string[]
  securityKey?: string
  superFlag?: boolean | number
}

export interface CreatedGroup {
  id: string
  name?: string
  public?: boolean | number
  photo?: string
  description?: string
  gid?: Id
  groupType?: number | string
  imGroupId: string
  qzId?: Id
  ytenantId?: string
  superFlag?: boolean | number
}

/**
 * The service's own names for some fields: `createGroup` turns `groupName`, `pub` and `logo` into
 * `name`, `public` and `photo`.
 */
type CreationReply = Partial<CreatedGroup> & {
  imGroupId: string
  groupName?: string
  pub?: number
  logo?: string
}

/**
 * Compares strictly, so `true` or `'1'` doesn't pass; only the numbers 0 and 1 do.
 */
const zeroOrOne = (value: unknown) => value === 0 || value === 1

export function createGroup(options: NewGroup & Callbacks<CreatedGroup>) {
  const { token, name, groupLogo, description, grade, assistantList, memberIdList, superFlag } = options
  // Just these two are taken, because a new group has no id of its own to refer to yet.
  const { qzId, tenantId } = groupFields(options)
  // `pub` is always sent: a missing `public` counts as 0. A `grade` of 2 becomes undefined and
  // stays out of the JSON, as does an empty `assistantList`, while an empty `memberIdList` is
  // sent. `fid` goes along only with a logo.
  const body = {
    ...filled({
      qzId,
      memberId: options.memberId,
      groupType: options.groupType,
      groupName: name,
      ...(groupLogo && { groupLogo, fid: options.fid }),
      description,
      securityKey: options.securityKey,
      tenantId,
    }),
    pub: options.public ? 1 : 0,
    grade: zeroOrOne(grade) ? grade : undefined,
    memberIdList,
    assistantList: assistantList?.length ? assistantList : undefined,
    superFlag,
  }
  const request = call.post<CreationReply>(`${group}/create`, body, {
    qzId: options.qz_id,
    params: sessionQuery({ token }),
  })
  // Texts fall back with `||`, so an empty one from the service gives way to the caller's.
  // `groupType` and `superFlag` use `??`, so a 0 from the service wins. With `public: true` and a
  // reply of `pub: 0` the result is 0.
  return answer(request, options, reply => ({
    id: reply.imGroupId,
    name: reply.groupName || name,
    public: zeroOrOne(reply.pub) ? reply.pub : options.public,
    photo: reply.logo || groupLogo,
    description: reply.description || description,
    gid: reply.gid,
    groupType: reply.groupType ?? options.groupType,
    imGroupId: reply.imGroupId,
    qzId: reply.qzId ?? options.qz_id,
    ytenantId: reply.ytenantId,
    superFlag: reply.superFlag ?? superFlag,
  }))
}

interface GroupChange extends GroupReference {
  name?: string
  description?: string
  pub?: number
  grade?: number
  groupLogo?: string
  /** The picture's file. */
  id?: string
}

/** An empty text is a change as well: it takes the description away. */
export function updateGroup(options: GroupChange & Callbacks<{ id?: string; name?: string }>) {
  // `id` is the picture's file here, while the group itself is `to`. Without it a new logo is sent
  // with an empty `fid`.
  const { token, to, name, description, pub, grade, groupLogo, id = '' } = options
  const request = call.post(
    `${group}/update`,
    {
      ...groupFields(options),
      groupName: name,
      description,
      pub,
      grade,
      ...(groupLogo !== undefined && { groupLogo, fid: id }),
    },
    { qzId: options.qz_id, params: sessionQuery({ token }) },
  )
  return answer(request, options, () => ({ id: to, name }))
}

export async function exitGroup(options: GroupReference & Callbacks<{ from: string }>) {
  const { to, qz_id: qzId } = options
  if (!to) return refuse(options)
  // A GET has no body, so the group's fields join the session in the query.
  const query = { ...sessionQuery(options), ...groupFields(options) }
  return answer(call.get(`${group}/exit`, query, { qzId }), options, () => ({ from: to }))
}

export async function transferGroupOwner(
  options: GroupReference & { newOwner?: Id } & Callbacks<{ id: string }>,
) {
  const { to, newOwner, qz_id: qzId } = options
  if (!to || !newOwner) return refuse(options)
  // One object serves as both body and query, so the conversions below have to be finished before
  // the request is made. An owner of 7 is sent as '7' in both places.
  const fields: Record<string, unknown> = { ...sessionQuery(options), ...groupFields(options) }
  fields.memberId = String(newOwner)
  // A general group has no `qzId` here; without the check it would be sent as the text
  // 'undefined'.
  if (fields.qzId) fields.qzId = String(fields.qzId)
  const request = call.post(`${group}/transfer`, fields, { qzId, params: fields })
  return answer(request, options, () => ({ id: to }))
}

export async function dissolveGroup(options: GroupReference & Callbacks<{ from: string }>) {
  const { to, qz_id: qzId } = options
  if (!to) return refuse(options)
  const request = call.post(`${group}/dissolve`, groupFields(options), {
    qzId,
    params: sessionQuery(options),
  })
  return answer(request, options, () => ({ from: to }))
}

export interface UpgradeStatus {
  /** A value of the application's states: 0 applied, 1 approved, 2 refused, 3 taken back, 4 none. */
  status: number
  fromId?: string
}

export const getGroupUpgradeStatus = ({
  gid,
  ...options
}: Session & { gid: Id } & Callbacks<UpgradeStatus>) =>
  answer(
    call.get<UpgradeStatus>(`${group}/upgradeStatus/${encodeURIComponent(gid)}`, sessionQuery(options)),
    options,
    asItIs,
  )
