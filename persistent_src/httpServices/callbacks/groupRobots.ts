/*
 * Counts, adds, resets, describes and removes the robots of a group. The caller's session and
 * space form an `Asker`, from which `queryOf` makes the query and `tenantOf` the tenant; `post`
 * joins both with a form body, and `ofRobot` narrows that to one robot. Simple replies are
 * unpacked through `answer`. Adding a robot and looking one up by its user id run their callbacks
 * themselves, as their failures may be told as plain texts.
 */
import { appConfig } from '#common/appConfig'
import { getVersions } from '#common/environment'
import { vuexBridge } from '#common/vuexBridge'
import { call } from '../call'
import { ContentTypes, contentTypeHeader } from '../requestBody'
import { type Id, filled } from '../requestParts'
import { type ServiceError, isError } from '../serviceError'
import { type Callbacks, answer, run } from './answer'

/** A robot as a member of a group. */
export interface RobotDetails {
  id: string
  name?: string
  logo?: string
  robotExplain?: string
  /** The address through which others post as the robot: told to those who manage the group. */
  accessToken?: string
  /** How that is set up. */
  documentationUrl?: string
  /** 0: the company has switched it off. */
  enableFlag?: number
  /** It answers in the group. */
  replyFlag?: number
}

interface Asker {
  token?: string
  accessToken?: string
  sign?: string
  qzId?: Id
}

const path = '/sorrel-ec-link/intelligent-robot/client/group'
/**
 * The default for `post`. `addCustomRobot` calls `call.post` directly and so does not set this
 * header.
 */
const asForm = { [contentTypeHeader]: ContentTypes.FORM }

/**
 * A space without a tenant gives undefined and not an empty text.
 */
const tenantOf = ({ qzId = '' }: Asker) => vuexBridge.getTenantIdBySpaceId(qzId) || undefined

/**
 * `accessToken` wins over `token`, and both go out under the one name: token "a" alone sends "a",
 * while token "a" with accessToken "b" sends "b".
 */
const queryOf = ({ token, accessToken = token, sign }: Asker) =>
  filled({
    sign,
    accessToken,
    vercode: getVersions().version || appConfig.version,
    language: vuexBridge.getLanguage().id,
  })

const post = <Data>(name: string, asker: Asker, body: object, headers: Record<string, string> = asForm) =>
  call.post<Data>(`${path}/${name}`, filled(body), {
    headers,
    params: queryOf(asker),
    tenantId: tenantOf(asker),
  })

type Named<Options> = Asker & Options

/**
 * The reply wraps the number; callers get just `robotNum`.
 */
export const countGroupRobot = ({ groupId, ...options }: Named<{ groupId: Id }> & Callbacks<number>) =>
  answer(
    post<{ robotNum: number }>('countGroupRobot', options, { groupId, qzId: options.qzId }),
    options,
    ({ robotNum }) => robotNum,
  )

/**
 * Keys of an object are texts, so the lookup through `String(reply.code)` works for a code sent as
 * a number or as a text. Codes not listed here fall back to the error's message.
 */
const refusals: Partial<Record<string, string>> = {
  1001200123005: 'overflow',
  1001200123001: 'IM添加群机器人失败',
}

/** A refusal is told in a word: "overflow" when the group has no room for another robot. */
async function tellAdded(
  request: Promise<{ groupDetail: RobotDetails } | ServiceError>,
  { success, error }: Callbacks<RobotDetails, string>,
) {
  const reply = await request
  if (!isError(reply)) run(() => success?.(reply.groupDetail))
  else run(() => error?.(refusals[String(reply.code)] ?? reply.message))
  // Whoever awaits gets the whole reply or the `ServiceError`, whereas `success` gets just
  // `groupDetail` and `error` just a text.
  return reply
}

export const addGroupRobot = ({
  name,
  robotId,
  groupId,
  ...options
}: Named<{ name: string; robotId: Id; groupId: Id }> & Callbacks<RobotDetails, string>) =>
  tellAdded(
    post('addGroupRobot', options, {
      name,
      robotId,
      groupId,
      qzId: options.qzId,
      tenantId: tenantOf(options),
    }),
    options,
  )

/**
 * Differs from `addGroupRobot` in its request: the picture's address goes out as `logo`, and the
 * space goes in the query as a number instead of in the body.
 */
export const addCustomRobot = ({
  name,
  fileUrl,
  groupId,
  robotExplain,
  ...options
}: Named<{ name: string; fileUrl: string; groupId: Id; robotExplain: string }> &
  Callbacks<RobotDetails, string>) =>
  tellAdded(
    call.post(
      `${path}/addCustomRobot`,
      filled({ name, logo: fileUrl, groupId, robotExplain, tenantId: tenantOf(options) }),
      { params: { ...queryOf(options), qzId: Number(options.qzId) }, tenantId: tenantOf(options) },
    ),
    options,
  )

/**
 * Takes `id` out of the options and puts it in the body with the space and tenant; what is left
 * serves as the asker for query and settings.
 */
const ofRobot = <Data>(name: string, { id, ...asker }: Named<{ id: Id }>) =>
  post<Data>(name, asker, { id, qzId: asker.qzId, tenantId: tenantOf(asker) })

/** Gives the robot a new address; the one before it is dead. */
export const resetGroupRobot = (options: Named<{ id: Id }> & Callbacks<string>) =>
  answer(
    ofRobot<{ accessToken: string }>('resetGroupRobot', options),
    options,
    ({ accessToken }) => accessToken,
  )

export const detailGroupRobot = (options: Named<{ id: Id }> & Callbacks<RobotDetails>) =>
  answer(
    ofRobot<{ groupDetail: RobotDetails }>('detailGroupRobot', options),
    options,
    ({ groupDetail }) => groupDetail,
  )

export const removeGroupRobot = (options: Named<{ id: Id }> & Callbacks<unknown>) =>
  answer(ofRobot('removeGroupRobot', options), options, data => data)

/**
 * `robotFlag` decides, not the presence of `groupDetail`: whatever is not "NORMAL", a missing flag
 * included, counts as removed.
 */
type FoundRobot = { robotFlag?: string; groupDetail: RobotDetails }

/** By the id with which it writes. One that has left the group is a failure, "robot removed". */
export async function detailByRobotUserId({
  robotUserId,
  imGroupId,
  ...options
}: Named<{ robotUserId: string; imGroupId: string }> & Callbacks<RobotDetails, ServiceError | string>) {
  const { qzId } = options
  const tenantId = tenantOf(options)
  const reply = await call.get<FoundRobot>(
    `${path}/detailByRobotUserId`,
    { ...queryOf(options), ...filled({ robotUserId, qzId, imGroupId, tenantId }) },
    { tenantId },
  )
  const { success, error } = options
  // A failed request gives `error` the `ServiceError`, a removed robot gives it a text, so the
  // callback must handle both.
  if (isError(reply)) run(() => error?.(reply))
  else if (reply.robotFlag === 'NORMAL') run(() => success?.(reply.groupDetail))
  else run(() => error?.('robot removed'))
  // For a removed robot this is the ordinary reply and not an error; a caller that awaits it must
  // look at `robotFlag` itself.
  return reply
}
