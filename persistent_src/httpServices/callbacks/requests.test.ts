/*
 * Checks what the operations of the index send and which callback they call, against a service
 * started for the tests. The large table pairs each operation with its options and the expected
 * request, and one test body runs every row through a success, a refusal and a server failure. A
 * second, smaller table lists calls that lack a required field and must send nothing. The rows
 * share the fixtures below, so a change to one of these reaches many expectations.
 */
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { appConfig } from '#common/appConfig'
import { startService } from '../testing/registryTable'
import * as operations from './index'

/**
 * Written out again rather than imported, so a changed path in the operations makes the rows fail.
 */
const group = '/sorrel-ec-link/group/pc'
const schedule = '/sorrel-ec-schedule/api'
const portal = '/ombra-vortl-portal'
const app = `${portal}/apply/pc/api/v1/app`

/**
 * Operations differ in what they forward: some send just the token, others the signature too, and
 * the expected queries tell them apart.
 */
const session = { token: 't', sign: 's' }
/**
 * What a caller passes to name an existing group. `qz_id` is a text on purpose, because the
 * operations have to turn it into a number for the body.
 */
const reference = { ...session, to: 'g', gid: 5, qz_id: '77' }
/**
 * The body fields expected from `reference`: `to` appears as `imGroupId` and '77' as the number
 * 77. No option names the tenant, so 'other' has to be found through the space.
 */
const fields = { imGroupId: 'g', gid: 5, qzId: 77, tenantId: 'other' }
/**
 * For such a group `gid` and `qzId` must stay out of the request although the caller gives both;
 * the tenant is still sent.
 */
const general = { ...reference, isGeneralGroup: true }
/**
 * The expected form lists the file by its name, 'a.png'.
 */
const picture = new File(['picture'], 'a.png')
const robots = '/sorrel-ec-link/intelligent-robot/client/group'
/**
 * The time at which the clock is held. It appears in expected `timeStamp` values and at the end of
 * the upload's `businessId`, so those rows can be compared exactly.
 */
const now = 1_700_000_000_000

/**
 * Taken from the helper's own signature, the third parameter of `expectRequest`, so the table
 * follows when that changes.
 */
type Rest = Parameters<Awaited<ReturnType<typeof startService>>['expectRequest']>[2]
/**
 * Loose on purpose: the operations take different options, and the table calls them all in the
 * same way.
 */
type Operation = (options: object) => Promise<unknown>

/**
 * The cast gives up the exact option types but keeps the names, so a row with a misspelt operation
 * still fails the type check.
 */
const byName = { ...operations } as unknown as Record<keyof typeof operations, Operation>

/**
 * Expected when the request belongs to the tenant of space 77. Rows that expect `tenant: ''` cover
 * requests that must not name one.
 */
const other = { tenant: 'other' }
/**
 * 'b' stands before 'a', so an operation that sorted the list would send a different body.
 */
const order = [{ serviceCode: 'b' }, { serviceCode: 'a' }]
/**
 * For operations that get no signature; their queries name the token `access_token`.
 */
const token = { token: 't' }
/**
 * Spread next to the token in its row but expected alone as the body, which shows that the token
 * goes into the query and not into the body.
 */
const banner = { type: 'update', id: '1', url: 'u', filePath: 'f', title: 'T' }

/** Operation, options, the request that it makes, and what a good answer holds. */
const requests: [keyof typeof operations, object, string, Rest?, object?][] = [
  ['getGroupInfoById', { gid: 5, ...session }, `GET ${group}/getInfo/5?accessToken=t&sign=s`],
  [
    'createGroup',
    {
      ...session,
      name: 'Team',
      qz_id: '77',
      groupType: 1,
      grade: 2,
      fid: 'f',
      assistantList: [],
      superFlag: 0,
    },
    `POST ${group}/create?accessToken=t`,
    {
      ...other,
      body: { qzId: 77, groupType: 1, groupName: 'Team', tenantId: 'other', pub: 0, superFlag: 0 },
    },
  ],
  [
    'createGroup',
    {
      memberId: '1',
      groupLogo: 'l',
      fid: 'f',
      public: true,
      grade: 0,
      memberIdList: ['7'],
      securityKey: 'k',
    },
    `POST ${group}/create`,
    {
      tenant: '',
      body: {
        memberId: '1',
        groupLogo: 'l',
        fid: 'f',
        pub: 1,
        grade: 0,
        memberIdList: ['7'],
        securityKey: 'k',
      },
    },
  ],
  [
    'addGroupMembers',
    { ...reference, vltUserIdList: ['u7'], assistantUserList: [], securityKey: '' },
    `POST ${group}/addMembers?accessToken=t`,
    { ...other, body: { ...fields, vltUserIdList: ['u7'] } },
  ],
  [
    'deleteGroupMember',
    { ...reference, member: '7' },
    `POST ${group}/deleteMembers?accessToken=t`,
    { ...other, body: { ...fields, memberIdList: ['7'] } },
  ],
  [
    'addGroupAdmins',
    { ...reference, adminIds: ['7'] },
    `POST ${group}/addAdmins?accessToken=t`,
    { ...other, body: { ...fields, memberIdList: ['7'] } },
  ],
  [
    'deleteGroupAdmins',
    { ...reference, adminIds: ['7'] },
    `POST ${group}/deleteAdmins?accessToken=t&sign=s`,
    { ...other, body: { ...fields, memberIdList: ['7'] } },
  ],
  [
    'exitGroup',
    reference,
    `GET ${group}/exit?accessToken=t&sign=s&imGroupId=g&gid=5&qzId=77&tenantId=other`,
    other,
  ],
  ['exitGroup', general, `GET ${group}/exit?accessToken=t&sign=s&imGroupId=g&tenantId=other`, other],
  [
    'transferGroupOwner',
    { ...reference, newOwner: 7 },
    `POST ${group}/transfer?accessToken=t&sign=s&imGroupId=g&gid=5&qzId=77&tenantId=other&memberId=7`,
    { ...other, body: { accessToken: 't', sign: 's', ...fields, qzId: '77', memberId: '7' } },
  ],
  ['dissolveGroup', reference, `POST ${group}/dissolve?accessToken=t&sign=s`, { ...other, body: fields }],
  [
    'updateGroup',
    { ...reference, description: '', groupLogo: 'l' },
    `POST ${group}/update?accessToken=t`,
    { ...other, body: { ...fields, description: '', groupLogo: 'l', fid: '' } },
  ],
  ['getGroupUpgradeStatus', { gid: 5 }, `GET ${group}/upgradeStatus/5`],
  [
    'getGroupAppList',
    { groupId: 'b' },
    `GET ${group}/appList?groupId=b&vercode=${appConfig.version}&access_token=token`,
  ],
  [
    'getGroupDigital',
    { accessToken: 't', sign: 's', gid: 5, groupType: 1, qzId: 77 },
    `GET ${group}/getDigital?groupId=5&sign=s&accessToken=t`,
  ],
  [
    'countGroupRobot',
    { ...session, groupId: 'g', qzId: 77 },
    `POST ${robots}/countGroupRobot?sign=s&accessToken=t&vercode=${appConfig.version}`,
    { ...other, body: { groupId: 'g', qzId: '77' } },
  ],
  [
    'addCustomRobot',
    { ...session, name: 'N', fileUrl: 'l', groupId: 'g', robotExplain: 'E', qzId: 77 },
    `POST ${robots}/addCustomRobot?sign=s&accessToken=t&vercode=${appConfig.version}&qzId=77`,
    { ...other, body: { name: 'N', logo: 'l', groupId: 'g', robotExplain: 'E', tenantId: 'other' } },
  ],
  [
    'resetGroupRobot',
    { ...session, id: 3, qzId: 77 },
    `POST ${robots}/resetGroupRobot?sign=s&accessToken=t&vercode=${appConfig.version}`,
    { ...other, body: { id: '3', qzId: '77', tenantId: 'other' } },
  ],
  [
    'getDigitalInfoList',
    { tenantId: 'home', ...session },
    `GET ${group}/getDigitalInfoList?ytenantId=home&accessToken=t&sign=s`,
  ],

  [
    'acceptScheduleInvite',
    { scheduleId: 'x', businessIds: ['b'], token: 't' },
    `POST ${schedule}/v2/schedule/invite/accept?v=1&accessToken=t`,
    { body: { scheduleIds: ['x'], businessIds: ['b'] } },
  ],
  [
    'rejectScheduleInvite',
    { scheduleId: 'x', businessId: 'b', rejectReason: 'busy' },
    `POST ${schedule}/v2/schedule/invite/reject?v=1`,
    { body: { scheduleIds: ['x'], rejectReason: 'busy', businessIds: ['b'] } },
  ],
  [
    'agreeCalendarShare',
    { scheduleId: 'x', token: 't' },
    `POST ${schedule}/v1/share/agree?v=1&accessToken=t`,
    { body: { shareId: 'x' } },
  ],
  [
    'refuseCalendarShare',
    { scheduleId: 'x' },
    `POST ${schedule}/v1/share/refuse?v=1`,
    { body: { shareId: 'x' } },
  ],
  [
    'getInviteOperationPending',
    { sidList: '["x"]', memberId: '1' },
    `POST ${schedule}/v1/schedule/status/invite/schedule/operation/pending?v=1`,
    { body: { pendingIds: ['x'], memberId: '1' } },
  ],
  [
    'getShareOperationPending',
    { sidList: '["x"]', memberId: '1', token: 't' },
    `POST ${schedule}/v1/schedule/status/share/calendar/operation/pending?v=1&accessToken=t`,
    { body: { pendingIds: ['x'], memberId: '1' } },
  ],

  [
    'getServiceInfo',
    { ...token, serviceCode: 'a', tenantId: 'other' },
    `GET ${app}/serviceVO?access_token=t&serviceCode=a&tenantId=other`,
    other,
  ],
  ['applyApp', { ...token, appId: 'a', qz_id: 77 }, `GET ${app}/apply?access_token=t&appId=a`, other],
  [
    'getAppOauth',
    { ...token, serviceCode: 'a' },
    `GET ${portal}/apply/pc/api/v2/app/oauth?access_token=t&serviceCode=a`,
  ],
  [
    'getAllApplications',
    { ...token, auth: 0 },
    `GET ${app}/all/application?access_token=t&auth=0`,
    {},
    { content: { domain: [] } },
  ],
  ['getCommonServices', token, `GET ${app}/common/serviceVO?access_token=t`, {}, []],
  ['getTenantServices', token, `GET ${app}/tenant/serviceVO?access_token=t`, {}, []],
  [
    'setCommonServiceType',
    { ...token, type: 'add', serviceCode: 'a' },
    `POST ${app}/common/type/serviceCode?access_token=t`,
    { body: { type: 'add', serviceCode: 'a', timeStamp: now } },
  ],
  [
    'orderCommonServices',
    { ...token, array: order },
    `POST ${app}/common/order/serviceCode?access_token=t`,
    { body: order },
  ],
  [
    'saveTenantServices',
    { ...token, array: order },
    `POST ${app}/tenant/serviceVO?access_token=t&timeStamp=${now}`,
    { body: order },
  ],
  [
    'cancelTenantApply',
    token,
    `POST ${app}/tenant/cancel?access_token=t&timeStamp=${now}`,
    { body: { timeStamp: now } },
  ],
  ['getTenantVersion', token, `GET ${app}/tenant/version?access_token=t`],
  [
    'recordPersonalUse',
    { ...token, serviceCode: 'a' },
    `POST ${app}/person/use?access_token=t`,
    { body: { serviceCode: 'a' } },
  ],
  ['isSuperAdmin', token, `GET ${portal}/pc/api/v1/common/is/superAdmin?access_token=t`],
  ['getAppCenterBanners', token, `GET ${portal}/apply/pc/api/v1/apply/banner?access_token=t`],
  [
    'setBannerType',
    { ...token, ...banner },
    `POST ${portal}/apply/pc/api/v1/apply/type/banner?access_token=t`,
    { body: banner },
  ],
  [
    'picUpload',
    { file: picture },
    'POST /ombra-apcom-file/rest/pc/file/upload',
    {
      body: [
        ['businessType', 'sorrel-ec-pc'],
        ['businessId', `sorrel-ec-pc${now}`],
        ['usePrivateBucket', 'false'],
        ['isCooperateGroup', 'false'],
        ['file', 'a.png'],
      ],
    },
  ],
  [
    'getFileSizeLimit',
    { ...session, ytenantId: 'other' },
    'GET /sorrel-ec-base/chosen/fileSizeLimit?token=t&sign=s&business_tenant_id=other',
    other,
  ],
  [
    'syncZhumuUser',
    { accessToken: 't', withPlanId: true },
    'GET /sorrel-ec-minor/rest/mobile/zhumu/sync/user/self?accessToken=t&withPlanId=true',
  ],
  [
    'getFileUserAuth',
    { accessToken: 't', fid: 'f', qz_id: '77', entityType: 1 },
    'GET /ombra-apcom-file/rest/v1/userAuth/file/?accessToken=t&fid=f&business_tenant_id=other',
    other,
  ],
  [
    'getOnlineEditUrl',
    { accessToken: 't', fid: 'f', qz_id: '77', entityType: 2, fileUrl: '/a b' },
    'portal GET /ombra-apcom-file/rest/v1/edit/url/?accessToken=t&fid=f&fileUrl=/a%20b&groupId=0&fromType=pc&business_tenant_id=ec_social',
    { tenant: '' },
  ],
  [
    'getShareInfo',
    { accessToken: 't', shareCode: 'a/b' },
    'GET /sorrel-ec-file/rest/share/a%2Fb?token=t&business_tenant_id=ec_social',
  ],
]

/**
 * Filled in by `beforeAll`, after the tables have been built, so rows can't refer to it.
 */
let service: Awaited<ReturnType<typeof startService>>
beforeAll(async () => {
  service = await startService()
  // Only `Date` is faked. Timers stay real, because requests to the running service could
  // otherwise hang on a timer that nobody advances.
  vi.useFakeTimers({ now, toFake: ['Date'] })
})
afterAll(async () => {
  // The real clock comes back before the service is stopped, so shutting down doesn't depend on
  // the fake one.
  vi.useRealTimers()
  await service.stop()
})

// Rows without a fifth value are answered with an empty object. Operations that read a list or a
// nested field name their data in the row.
it.each(requests)('%s calls the right one of its callbacks', async (name, options, sent, rest, data = {}) => {
  const [success, error] = [vi.fn(), vi.fn()]
  // Repeats the same call with the same two spies, so the counts below add up over the three runs.
  const run = () => byName[name]({ ...options, success, error })
  // The answer has to be set before the call that should receive it.
  service.say({ code: 0, data })
  // The helper makes the call itself and compares what arrived with the row, so `run` is handed
  // over and not called here.
  await service.expectRequest(run, sent, rest)
  // Both counts are compared at once: a success that also called `error` would fail here.
  expect([success.mock.calls.length, error.mock.calls.length]).toEqual([1, 0])

  // First kind of failure: a readable answer whose own code refuses.
  service.say({ code: 5, message: 'refused' })
  await run()
  // Second kind: status 500 with an empty body, so there is no code or message to read.
  service.say('', 500)
  await run()
  // The counts are totals: one success from the first run, and one error for each of the two
  // failures since.
  expect([success.mock.calls.length, error.mock.calls.length]).toEqual([1, 2])
  // without callbacks a failure is no uncaught error
  await byName[name](options)
})

// Each row leaves out at least one required field. `addGroupMembers` has two rows because it needs
// both the group and the members; the meeting account needs a token or a session id, and its empty
// options hold neither.
it.each([
  ['addGroupMembers', { to: 'g' }],
  ['addGroupMembers', { vltUserIdList: ['u7'] }],
  ['deleteGroupMember', { to: 'g' }],
  ['exitGroup', {}],
  ['transferGroupOwner', { to: 'g' }],
  ['dissolveGroup', {}],
  ['acceptScheduleInvite', {}],
  ['rejectScheduleInvite', {}],
  ['agreeCalendarShare', {}],
  ['refuseCalendarShare', {}],
  ['syncZhumuUser', {}],
] as const)('%s sends nothing while a field is missing: %o', async (name, options) => {
  const error = vi.fn()
  // Looking at the callback alone wouldn't be enough: a request could still go out before the
  // refusal.
  await service.expectRequest(() => byName[name]({ ...options, error }), 'nothing')
  // One call without arguments. This is how callers can tell a refused call from a failed request,
  // which usually brings a reason.
  expect(error.mock.calls).toEqual([[]])
})
