import { readFields, textOf } from '#common/json'
import { KWIMCache } from '../../cache'
import type { IMAppNotice } from './appNotice'

/** Where a notice leads, and where it is accepted or refused. Only notices with actions have those. */
export interface NoticeAddresses {
  url?: string
  actions?: { accept: string; refuse?: string }
}

type Addresses = (notice: IMAppNotice) => NoticeAddresses

const sourceOf = ({ srcData }: IMAppNotice, field: string) => textOf(srcData?.[field])

/** A page of the web client. */
function page({ spaceId }: IMAppNotice, path: string, query: Record<string, string | number> = {}) {
  const all = { ...query, ...(spaceId && { qzid: spaceId }), KWW: 1 }
  const pairs = Object.entries(all).map(([key, value]) => `${key}=${value}`)
  return { url: `/static/home.html#${`${path}?${pairs.join('&')}`.replace(/[/\\]+/g, '/')}` }
}

/** A page of the older kind, whose path holds the ids. */
const details = ({ spaceId }: IMAppNotice, path: string, id = '', noticeId = '') => ({
  url: `${path}${id}${noticeId && `/nid/${noticeId}`}/VISITID/${spaceId}`,
})

const ofObject =
  (path: string): Addresses =>
  notice =>
    details(notice, path, notice.from_id)
const ofReply =
  (path: string): Addresses =>
  notice =>
    details(notice, path, sourceOf(notice, 'reply_id'))

const given: Addresses = ({ detail_url }) => ({ url: detail_url })

const schedule: Addresses = notice =>
  page(notice, '/programme/schedule', { scheduleId: notice.from_id, memberId: notice.authorid, subId: 0 })
const team: Addresses = notice =>
  page(notice, '/teamManage/detail/detailDynamic', { teamGid: notice.from_id, mid: 0 })
const feed =
  (feedId: (notice: IMAppNotice) => string): Addresses =>
  notice =>
    page(notice, '/blogitemdetail', { feedId: feedId(notice), type: 'comment' })

function answerInvitation({ spaceId }: IMAppNotice, path: string) {
  const address = `${path}?v=1&qzid=${spaceId}`
  return { accept: address, refuse: address }
}

/** Somebody wants to join a team. */
const applicant =
  (memberOf: (notice: IMAppNotice) => string): Addresses =>
  notice => {
    const answer = (flag: 1 | 2) =>
      `group/ajax/opmemberstatus/gid/${notice.from_id}/flag/${flag}/member_id/${memberOf(notice)}/VISITID/${notice.spaceId}`
    return { ...team(notice), actions: { accept: answer(1), refuse: answer(2) } }
  }

const teamInvitation: Addresses = notice => {
  const answer = (name: string) => `group/ajax/${name}/gid/${notice.from_id}/VISITID/${notice.spaceId}`
  const actions = { accept: answer('acceptgroupinvite'), refuse: answer('refuseGroupInvite') }
  return { ...team(notice), actions }
}

const spaceApplicant: Addresses = ({ authorid, spaceId }) => {
  const answer = (name: string) => `space/net/${name}/user_id/0/member_id/${authorid}/VISITID/${spaceId}`
  return { actions: { accept: answer('accept'), refuse: answer('refuse') } }
}

const outsideApplication: Addresses = ({ detail_url, spaceId }) => ({
  url: KWIMCache.getConfig().replaceUrl(detail_url, {
    '${memberid}': KWIMCache.chat.getUserID(),
    '${qzid}': spaceId || KWIMCache.getCurSpaceId(),
  }),
})

const outsideNote: Addresses = ({ note }) => {
  const { type, callbackUrl } = readFields(note)
  const address = textOf(callbackUrl)
  if (String(type) !== '2' || !address) return {}
  return { url: `${address}${address.includes('?') ? '&' : '?'}zeqclient=web` }
}

const TASK = '/task/task/index/tid/'
const DIARY = '/diary/index/detail/diary/'
const ARTICLE = '/blog/blog/show/id/'
const PROJECT = '/project/project/info/pid/'

const kinds: [string, Addresses][] = [
  ['announce_new', notice => page(notice, '/announcement/details', { aid: notice.from_id })],
  [
    `task_transferred task_evaluation task_startnotice task_inform task_restart task_injoin task_open task_submit
     task_reply_quan task_accept task_invite task_endnotice`,
    ofObject(TASK),
  ],
  ['task_reply', ofReply(TASK)],
  ['calendar_share_invite', notice => ({ actions: answerInvitation(notice, 'agenda/receiveOrRefuseShare') })],
  [
    'schedule_reply_quan schedule_reply schedule_accept schedule_notice agenda_update_parts agenda_reply_notice',
    schedule,
  ],
  [
    'schedule_invite',
    notice => ({ ...schedule(notice), actions: answerInvitation(notice, 'agenda/receiveOrRefuseAgenda') }),
  ],
  ['calendar_share_accept calendar_share', notice => page(notice, '/programme/schedule')],
  ['apporval_apply', ofObject('/approval/apply/applyCheckList/applyOperId/')],
  ['apporval_noticer apporval_accept apporval_refuse', ofObject('/approval/apply/index/applyId/')],
  ['group_apply', applicant(({ authorid }) => authorid)],
  ['group_new_apply', applicant(notice => sourceOf(notice, 'invited_member_id'))],
  ['group_invite_apply group_invite', teamInvitation],
  [
    'group_admin_join group_person_accept group_invite_refuse group_invite_apply_noop group_owner_trans',
    team,
  ],
  [
    'diary_reply diary_reply_quan',
    notice => details(notice, DIARY, sourceOf(notice, 'reply_id'), notice.noticeId),
  ],
  ['diary_like diary_unlike diary_at', notice => details(notice, DIARY, notice.from_id, notice.noticeId)],
  ['daily_reply_reply daily_reply daily_reply_quan', ofReply(ARTICLE)],
  ['daily_recommend daily_reply_reply_quan', ofObject(ARTICLE)],
  [
    'speech_reply speech_reply_quan vote_reply_quan vote_reply',
    feed(({ srcData }) => textOf(readFields(srcData?.fromSrcData).feedId)),
  ],
  [
    'speech_add share_speech reply_praise speech_save speech_like vote_add vote_jion vote_join',
    feed(notice => sourceOf(notice, 'feedId')),
  ],
  [
    'vmail_reply vmail_new vmail_append vmail_new_at vmail_reply_at',
    notice =>
      notice.detail_url
        ? given(notice)
        : page(notice, '/wemail/detail', { id: notice.from_id, routerType: 1 }),
  ],
  ['qz_apply_new', spaceApplicant],
  ['redpacket_new', notice => details(notice, '/redpacket/index/index')],
  [
    'tag_request_approve_notice',
    ({ spaceId }) => ({ actions: { accept: `tag/ability/approve/VISITID/${spaceId}` } }),
  ],
  ['third_party_app', outsideApplication],
  ['third_notice_pc_app', outsideNote],
  ['toutiao_update', notice => details(notice, '/toutiao/set/recommend/')],
  ['project_reply', ofReply(PROJECT)],
  ['project_agree project_disagree', ofObject(PROJECT)],
  [
    `member_manage announce_reply_quan announce_reply task_close task_refuse task_delete calendar_share_refuse
     schedule_delete schedule_refuse group_invited_wait group_person_refuse group_person_delete group_exit group_delete
     group_join diary_group qz_apply qz_apply_del qz_join qz_invite member_follow medal_delete medal_add
     tag_approve_notice talk_quan_send project_check`,
    () => ({}),
  ],
]

const addressesByKind = new Map(
  kinds.flatMap(([names, addresses]) => names.split(/\s+/).map(name => [name, addresses] as const)),
)

/** Notices of a kind that is not known lead where their sender says. */
export const addressesOf = (notice: IMAppNotice): NoticeAddresses =>
  (addressesByKind.get(notice.type_detail) ?? given)(notice)
