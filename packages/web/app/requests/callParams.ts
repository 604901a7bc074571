/*
 * Carries out what a link or a service's page asks of the application. Both exported functions
 * lead into dispatch, which clears the stored request, checks that it is meant for the signed-in
 * user and then picks an action by zeqType. They differ only in the mayAct that they pass along:
 * for links it asks the user, for a service's page it agrees at once. The actions check their own
 * fields and end in a route, a page action or an event.
 */
import type { Router } from 'vue-router'
import { MeetingInviteType, MeetingSource, MeetingType, ServiceCode } from '#common/constants'
import { $eventbus } from '#common/eventbus'
import { type Fields, givenFields, textOf } from '#common/json'
import { lang } from '#common/language'
import { logger } from '#common/logger'
import { pageActions } from '#common/pageActions'
import { isServiceNotInNav } from '#common/servicesInNav'
import { isOfLibrary } from '#http/libraryPage'
import { KWIMCache } from '#im/cache'
import { Toast, isAgreed, leadAway, pageQuery, useCommonStore, useUserStore } from '#web/base'
import { mayOpenGroup } from '#web/shared/groupMembership'

const { START_MEETING, JOIN_MEETING } = MeetingInviteType
const source = MeetingSource.APPLICATION

/** Values of links are texts. */
const isOne = (value: unknown) => Number(value) === 1
/**
 * Gives the number 0 for '0' as well as for an empty text, because the text '0' would count as
 * true where a code is required. '42' stays a text.
 */
const codeOf = (meetingNum: unknown) => (textOf(meetingNum) === '0' ? 0 : textOf(meetingNum) || 0)

/**
 * Handed to each action, so that the actions need not know whether a link or a service's page is
 * asking.
 */
interface Surroundings {
  router: Router
  /** Whether the user wants what others have asked for. */
  mayAct(message: string): Promise<boolean>
}

/** Whoever makes a link would else bring the user before a camera. */
const mayMeet = ({ mayAct }: Surroundings) => mayAct(lang('有链接或网页要为您打开视频会议，是否继续？'))

async function startZhumu({ meetingNum, inviteType, showMeetingDialog }: Fields, around: Surroundings) {
  // True only where the link itself says 1. Without inviteType the meeting still starts as
  // JOIN_MEETING below, but no number is demanded.
  const isJoining = isOne(inviteType)
  // The chooser is shown without asking first; mayMeet comes only before a meeting that starts
  // directly.
  if (isOne(showMeetingDialog)) {
    return pageActions.openMeetingChooser({ inviteType: isJoining ? JOIN_MEETING : START_MEETING })
  }
  // Comes before the question, so the user is not asked about a meeting that cannot be joined.
  if (isJoining && !codeOf(meetingNum)) return Toast(lang('未找到会议号'))
  if (!(await mayMeet(around))) return
  return pageActions.startVideoMeeting({
    openType: MeetingType.ZHUMU,
    source,
    meetingCode: codeOf(meetingNum),
    inviteType: Number(inviteType) ? textOf(inviteType) : JOIN_MEETING,
  })
}

async function startTencent(
  { meetingNum, joinUrl, inviteType, showMeetingDialog }: Fields,
  around: Surroundings,
) {
  // The default is turned into a text as well, so a link without inviteType gives the same '1' as
  // one that names it.
  const way = textOf(inviteType ?? JOIN_MEETING)
  if (isOne(showMeetingDialog)) return pageActions.openMeetingChooser({ inviteType: way })
  if (!(await mayMeet(around))) return
  return pageActions.startVideoMeeting({
    openType: MeetingType.TENCENT,
    source,
    meetingCode: codeOf(meetingNum),
    joinUrl: textOf(joinUrl),
    inviteType: way,
  })
}

/**
 * The library's page may read files of this computer, so it never loads a page from elsewhere, and nobody outside says
 * which files it uploads.
 */
async function openLibrary(params: Fields, { router, mayAct }: Surroundings) {
  // A request without an address is not elsewhere: it opens the library's own start.
  const isElsewhere = params.url && !isOfLibrary(textOf(params.url))
  if (isElsewhere || isServiceNotInNav(ServiceCode.LIBRARY)) return
  const { fids, extend } = params
  // Only file ids lead to a download, so a link that merely opens the library raises no question.
  if (fids && !(await mayAct(lang('有链接或网页要为您下载文库中的文件，是否继续？')))) return
  return router.replace({
    path: '/main/library',
    query: pageQuery(givenFields({ fids, extend, url: params.url })),
  })
}

/** Without an answer nobody is taken for unknown. */
const isPerson = (id: string) =>
  new Promise<boolean>(done => {
    // A person already known by name needs no request.
    if (KWIMCache.getRosterManager().get(id)?.isNamed) return done(true)
    KWIMCache.chat.getBatchVCards({ id, success: card => done(!!card), error: () => done(true) })
  })

/**
 * Person and group are checked before the route changes, so a refused chat leaves the user where
 * he is. Other types go straight to the route.
 */
async function openChat({ id, type, msg }: Fields, { router }: Surroundings) {
  const target = { id: textOf(id), type: textOf(type), status: '0' }
  if (!target.id || !target.type) return
  if (target.type === 'chat' && !(await isPerson(target.id))) return Toast(lang('该用户不存在'))
  if (target.type === 'groupchat' && !(await mayOpenGroup(target.id))) return
  return router.replace({ name: 'IM', params: target, query: pageQuery({ msg, time: Date.now() }) })
}

function openAgent({ tenantId, vltUserId, staffId, type }: Fields) {
  const { tenant_id, vlt_user_id } = useUserStore().userInfo
  // Stricter than isForMe, which lets missing fields pass: here the link must name both tenant and
  // user, and both must match.
  if (!tenantId || !vltUserId || tenantId !== tenant_id || vltUserId !== vlt_user_id || !staffId) return
  $eventbus.$emit('goToMessage', { id: textOf(staffId), type: textOf(type) || 'pubaccount', stick: true })
}

/**
 * Keyed by the zeqType of a request. A new key can be called from links at once, so its action has
 * to check its own fields.
 */
const actions: Record<string, (params: Fields, around: Surroundings) => unknown> = {
  zhumu: startZhumu,
  tencentMeeting: startTencent,
  library: openLibrary,
  chat: openChat,
  agent: openAgent,
  openKorvaneCast: () => pageActions.startBjCast({}),
  openSchedule: () => pageActions.openSchedulePage({}),
}

/** These show another place of the page. */
const places = ['library', 'chat', 'agent', 'openSchedule']

function isForMe({ vltUserId, qzId }: Fields) {
  const { vlt_user_id, qz_id } = useUserStore().userInfo
  // A field that is not given fits everyone. Both sides are compared as texts, and a missing own
  // value counts as empty, so a wanted '7' does not fit before the user's data is there.
  const fits = (wanted: unknown, own?: string) => !wanted || textOf(wanted) === String(own ?? '')
  return fits(vltUserId, vlt_user_id) && fits(qzId, qz_id)
}

/** What was asked for is done once, in a turn of its own, and forgotten. */
async function dispatch(params: Fields, around: Surroundings): Promise<void> {
  // at once: a new connection looks here too
  useCommonStore().update_call_params(null)
  // The request is already cleared at this point, so one meant for somebody else is dropped and
  // not kept for a later user.
  if (!isForMe(params)) return void Toast(lang('当前用户信息不一致，请核对身份后重试'))
  // the values may open a meeting to whoever reads them
  const extra = { zeqType: params.zeqType, fields: Object.keys(params) }
  logger.info({ message: '接收到打开业务数据', extra })
  await new Promise(done => setTimeout(done))
  logger.info({ message: '执行业务逻辑', extra })
  const type = textOf(params.zeqType)
  // Looks at own keys only: a zeqType of 'constructor' would otherwise find the function that
  // every object inherits.
  if (!Object.hasOwn(actions, type)) return
  const act = () => actions[type]?.(params, around)
  // Meetings and casting run directly, as they are not among the places.
  await (places.includes(type) ? leadAway(act) : act())
}

/**
 * With null there is nothing to do, and the stored request is left alone.
 */
export const dispatchCallParams = async (params: Fields | null, router: Router) =>
  params && dispatch(params, { router, mayAct: message => isAgreed({ message }) })

/**
 * Skips the questions only; the check of the user and those inside the actions still apply.
 */
export const dispatchServiceCall = (params: Fields, router: Router) =>
  dispatch(params, { router, mayAct: async () => true })
