/*
 * Checks what callers get back: the shaped results, the form of failures, and the values of
 * operations that work without callbacks. Each test first tells the service what to answer, then
 * calls an operation and looks at its callbacks or its return value. The service is shared, so its
 * answer is put back to a plain success after each test.
 */
import { afterAll, afterEach, beforeAll, describe, expect, it, vi } from 'vitest'
import { init } from '../hooks'
import { isError } from '../serviceError'
import { startService } from '../testing/registryTable'
import * as operations from './index'

const session = { token: 't', sign: 's' }
const reference = { ...session, to: 'g', gid: 5, qz_id: '77' }
const picture = new File(['picture'], 'a.png')
/**
 * Looser than the real types, so rows can pass partial options and look operations up by a plain
 * string.
 */
const byName = { ...operations } as unknown as Record<string, (options: object) => Promise<unknown>>

let service: Awaited<ReturnType<typeof startService>>
beforeAll(async () => void (service = await startService()))
afterAll(() => service.stop())
// Without this a 500 or a paging answer set by one test would still be given to the next.
afterEach(() => service.say({ code: 0 }))

/**
 * Stands in both the answer and the expected result, since these fields must come through
 * unchanged. Around them 'Team 2' beats 'Team', a `pub` of 0 beats `true`, and the missing logo
 * falls back to 'mine'.
 */
const created = { imGroupId: 'g', gid: 5, groupType: 1, qzId: 77, ytenantId: 'other' }

it.each<[name: string, what: string, options: object, data: unknown, result: unknown]>([
  [
    'createGroup',
    'the new group, the answer’s values first',
    { name: 'Team', groupLogo: 'mine', public: true, superFlag: 0 },
    { ...created, groupName: 'Team 2', pub: 0 },
    {
      ...created,
      id: 'g',
      name: 'Team 2',
      public: 0,
      photo: 'mine',
      description: undefined,
      superFlag: 0,
    },
  ],
  ['deleteGroupMember', 'who went', { ...reference, member: '7' }, {}, { id: 'g', data: '7' }],
  ['exitGroup', 'the group', reference, {}, { from: 'g' }],
  ['transferGroupOwner', 'the group', { ...reference, newOwner: '7' }, {}, { id: 'g' }],
  ['dissolveGroup', 'the group', reference, {}, { from: 'g' }],
  ['updateGroup', 'the new name', { ...reference, name: 'Team' }, {}, { id: 'g', name: 'Team' }],
  [
    'getInviteOperationPending',
    'states by invitation',
    { sidList: '["x"]' },
    { operationRes: { x: { pending: 0 } } },
    { x: { pending: 0 } },
  ],
  [
    'getAppCenterBanners',
    'banners that all have a picture',
    session,
    [
      { id: '1', filePath: 'https://x/a.png' },
      { id: '2', filePath: '/old.png' },
    ],
    [
      { id: '1', filePath: 'https://x/a.png' },
      { id: '2', filePath: operations.builtInBanner('zhs') },
    ],
  ],
])('%s gives %s', async (name, _, options, data, result) => {
  const success = vi.fn()
  service.say({ code: 0, data })
  await byName[name]!({ ...options, success })
  expect(success).toHaveBeenCalledWith(result)
})

describe('addGroupMembers', () => {
  // The service may wrap its answer twice. Then the inner code decides: 200 outside with 5 inside
  // is a refusal.
  it.each([
    ['in the envelope', { code: 0, message: 'sent for approval', data: {} }, true],
    ['in an envelope of its own', { code: 200, data: { code: 0, message: 'sent for approval' } }, true],
    ['as a refusal', { code: 5, message: 'sent for approval' }, false],
    ['as a refusal inside', { code: 200, data: { code: 5, message: 'sent for approval' } }, false],
  ])('passes the service’s message on %s', async (_, body, isGood) => {
    const [success, error] = [vi.fn(), vi.fn()]
    service.say(body)
    await operations.addGroupMembers({ ...reference, vltUserIdList: ['u7'], success, error })
    // Swaps the roles for refusals, so one pair of checks covers both outcomes.
    const [called, silent] = isGood ? [success, error] : [error, success]
    expect(called).toHaveBeenCalledWith(expect.objectContaining({ message: 'sent for approval' }))
    expect(silent).not.toHaveBeenCalled()
  })

  // Success needs a code that says so: a login page, a missing code and a null code all count as
  // failures, even where data is present.
  it.each([['<html>login</html>'], [{ code: 5 }], [{ data: {} }], [{ code: null, data: {} }]])(
    'takes %o for no success',
    async body => {
      const [success, error] = [vi.fn(), vi.fn()]
      service.say(body)
      await operations.addGroupMembers({ ...reference, vltUserIdList: ['u7'], success, error })
      expect([success.mock.calls.length, error.mock.calls.length]).toEqual([0, 1])
    },
  )

  it('reports an expired session', async () => {
    const onTokenExpired = vi.fn()
    init({ onTokenExpired, toast: () => {} })
    service.say({ code: 10001, message: 'expired' })
    // No callbacks are passed, so the report has to come through the hook.
    await operations.addGroupMembers({ ...reference, vltUserIdList: ['u7'] })
    expect(onTokenExpired).toHaveBeenCalledOnce()
  })
})

// Three forms for three kinds of callers: a bare message and code, no argument at all, and an
// error that also carries `responseJSON`.
it('gives failures in the form that their callers read', async () => {
  const error = vi.fn()
  service.say({ code: 5, msg: 'too late' })
  await operations.rejectScheduleInvite({ scheduleId: 'x', error })
  await operations.agreeCalendarShare({ scheduleId: 'x', error })
  await operations.picUpload({ file: picture, error })
  expect(error.mock.calls).toEqual([
    [{ msg: 'too late', code: 5 }],
    [],
    [expect.objectContaining({ code: 5, msg: 'too late', responseJSON: { msg: 'too late' } })],
  ])
})

it('takes an answer without the new group for a failure', async () => {
  const [success, error] = [vi.fn(), vi.fn()]
  // The code is good but there is no data, hence no id for the new group. Calling `success` would
  // hand the caller a group that it can't address.
  service.say({ code: 0 })
  await operations.createGroup({ name: 'Team', success, error })
  expect(success).not.toHaveBeenCalled()
  expect(error).toHaveBeenCalledWith(expect.objectContaining({ message: '服务异常(500)' }))
})

it('goes on when a callback fails', async () => {
  const success = () => {
    throw new Error('the screen has gone')
  }
  // The request went well, so an exception from the caller's own callback must neither reject the
  // promise nor turn the result into a service error.
  await expect(operations.isSuperAdmin({ success })).resolves.not.toSatisfy(isError)
})

it('collects the user’s super groups page by page', async () => {
  // With pages of 200 these make one full page and one of 50. For page 2 the slice starts at (2 -
  // 1) * 200 = 200.
  const ids = Array.from({ length: 250 }, (_, index) => `g${index}`)
  const pageOf = ({ query }: { query: Record<string, string> }) => {
    const size = Number(query.pageSize)
    const start = (Number(query.pageNum) - 1) * size
    return ids.slice(start, start + size)
  }
  // Empties the log of earlier tests, so the length below counts this operation's requests alone.
  service.requests.length = 0
  service.answerWith(request => ({ body: { code: 0, data: pageOf(request) } }))
  expect(await operations.getAllSuperGroupIds()).toEqual(ids)
  // The second page is shorter than a full one, which ends the collection without a third request.
  expect(service.requests).toHaveLength(2)

  // The first page now comes as objects under `groupList`, a second accepted form. The next page
  // fails, and the 200 ids already collected must survive.
  service.answerWith(request =>
    request.query.pageNum === '1'
      ? { body: { code: 0, data: { groupList: pageOf(request).map(imGroupId => ({ imGroupId })) } } }
      : { status: 500 },
  )
  expect(await operations.getAllSuperGroupIds()).toEqual(ids.slice(0, 200))
})

it('asks only for identities that nobody knows yet, and keeps what it learns', async () => {
  // Plays the application's store: the operation reads it through `findVltUserId` and writes to it
  // through `keepVltUserIds`.
  const kept: Record<string, string> = { '1': 'u1' }
  init({
    onTokenExpired: () => {},
    toast: () => {},
    known: {
      findGroup: () => undefined,
      findVltUserId: id => kept[id],
      keepVltUserIds: ids => void Object.assign(kept, ids),
    },
  })
  const ask = () => operations.getVltIdsByMemberIds(['1', '2', '3'])
  service.say('', 500)
  expect(await ask()).toEqual({ '1': 'u1' })
  // A null means that nobody knows member 2. It must not be kept, which the later request for both
  // '2' and '3' confirms.
  service.say({ code: 0, data: { '2': null } })
  expect(await ask()).toEqual({ '1': 'u1' })
  service.say({ code: 0, data: { '2': 'u2', '3': 'u3' } })
  expect(
    await service.expectRequest(ask, 'POST /sorrel-ec-base/user/mobile/member/getVltUserIdsByMemberIds', {
      body: { memberIds: ['2', '3'] },
    }),
  ).toEqual({ '1': 'u1', '2': 'u2', '3': 'u3' })
  // The store now holds all three, so the same question needs no request.
  await service.expectRequest(ask, 'nothing')
})

it('gives the theme, the widgets and the routing without callbacks', async () => {
  const theme = () => operations.getWebTheme(session)
  await service.expectRequest(theme, `GET /ombra-vortl-portal/pc/api/v1/common/web/theme?access_token=t`)
  const templates = () => operations.getWidgetTemplates()
  expect(await service.expectRequest(templates, 'signed GET /sorrel-ec-base/chosen/widgetTemplates')).toEqual(
    [],
  )
  const routing = () => operations.getMultiData({ ...session, memberId: '1', tenantIdList: ['home'] })
  const path = '/sorrel-ec-base/multiData/mobile/getMultiData'
  await service.expectRequest(routing, `POST ${path}?accessToken=t&sign=s`, {
    body: { memberId: '1', tenantIdList: ['home'] },
  })
  // The same failure shows three conventions: the theme resolves to an error value, the widgets to
  // an empty list, and the routing rejects.
  service.say('', 500)
  expect([isError(await theme()), await templates()]).toEqual([true, []])
  await expect(routing()).rejects.toSatisfy(isError)
})
