/*
 * Opens hits through the onclick of their category and checks where they lead. The event bus is
 * replaced by a recorder and the hosted pages by stubs, so a test compares the events sent and the
 * pages opened instead of a real screen. Whether the keyword was saved to the search history is
 * read from the same events.
 */
import { flushPromises } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it, test, vi } from 'vitest'
import { $eventbus } from '#common/eventbus'
import { pageActions } from '#common/pageActions'
import { clientSession } from '#common/clientSession'
import { vuexBridge } from '#common/vuexBridge'
import { serviceApi } from '#http'
import { KWIMCache } from '#im/cache'
import { startSearch } from '../testing/searching'
import type { CategoryKey, SearchHit } from '../types'

let search: ReturnType<typeof startSearch>
let emitted: unknown[][]
const opened: unknown[][] = []
beforeEach(() => {
  search = startSearch({ keyword: '计划' })
  emitted = []
  // Emptied in place, because the array is a constant that the page stubs push into.
  opened.length = 0
  // Nothing is passed on to listeners, so a hit has no effect beyond the recorded event. The bus
  // is returned as the real method does, for chained calls.
  vi.spyOn($eventbus, '$emit').mockImplementation((...event) => {
    emitted.push(event)
    return $eventbus
  })
  // The user's own space q1 is what the launched pages below fall back to when a notice names
  // none.
  vi.spyOn(vuexBridge, 'getLogonUser').mockReturnValue({ qz_id: 'q1', tenant_id: 't1' } as never)
  KWIMCache.getGroupManager().updateCache({ id: 'g1', name: '计划组' })
  for (const name of ['launchApp', 'previewFile', 'openSchedulePage', 'handleWebWindowOpen'] as const)
    pageActions[name].ownedBy(async () => (options: unknown) => void opened.push([name, options]))
})
afterEach(() => search.close())

const open = async (type: CategoryKey, hit: object) => {
  search.engine.resultData.value[type]!.onclick(hit as SearchHit as never, 'keyboard')
  // onclick gives nothing to wait for here, so the flush lets its asynchronous steps finish before
  // the checks.
  await flushPromises()
}
const target = () => emitted.find(([name]) => name === 'goToMessage')?.[1]
const isSaved = () => emitted.some(([name, keyword]) => name === 'onSaveSearchRecord' && keyword === '计划')

// Numeric member ids must arrive as strings. An assistant is addressed by its staffId with ipa_ in
// front, so 8 becomes ipa_8, and a recent contact with such an id opens as a pubaccount, not as a
// chat.
test.each<[CategoryKey, object, string, string, saved: boolean]>([
  ['recentContacts', { id: '1002' }, '1002', 'chat', true],
  ['recentContacts', { id: 'ipa_8' }, 'ipa_8', 'pubaccount', true],
  ['contacts', { memberId: 1002, name: '李四' }, '1002', 'chat', true],
  ['assistant', { staffId: '8' }, 'ipa_8', 'pubaccount', false],
  ['outerMember', { memberId: 2001 }, '2001', 'chat', true],
  ['robot', { robotUserId: 'r1' }, 'r1', 'pubaccount', false],
  ['group', { id: 'g1' }, 'g1', 'groupchat', true],
  ['subscriptions', { id: 'p1' }, 'p1', 'pubaccount', true],
])('opens a hit of %s: %j', async (type, hit, id, kind, saved) => {
  await open(type, hit)
  // The list has to close early, within the first two events, and not after the conversation has
  // opened.
  expect(emitted.slice(0, 2)).toContainEqual(['closeSearchList', true])
  expect(target()).toEqual({ id, type: kind, stick: true })
  expect(isSaved()).toBe(saved)
})

test('opens no group that is no more', async () => {
  const groups = KWIMCache.getGroupManager()
  // The cache does not know the group and the service has none either, so no conversation is
  // opened and no empty entry may stay behind in the cache.
  vi.spyOn(groups, 'syncUpdateCache').mockResolvedValue(undefined)
  await open('group', { id: 'gone' })
  expect([target(), groups.get('gone')]).toEqual([undefined, undefined])
})

// A document opens when deleteFlag is absent or 0, while 1 and null both count as deleted. For a
// notice whose webUrl is approval:7, the address comes from businessData. A notice without any
// address opens nothing, yet its keyword is saved.
test.each<[CategoryKey, object, unknown[] | undefined, saved: boolean]>([
  ['documents', { fid: 'f1' }, ['previewFile', { fid: 'f1' }], true],
  ['documents', { fid: 'f1', deleteFlag: 0 }, ['previewFile', { fid: 'f1', deleteFlag: 0 }], true],
  ['documents', { fid: 'f1', deleteFlag: 1 }, undefined, false],
  ['documents', { fid: 'f1', deleteFlag: null }, undefined, false],
  [
    'schedule',
    { sid: 's1', startTime: 5 },
    ['openSchedulePage', { type: 'detail', id: 's1', date: 5 }],
    false,
  ],
  [
    'schedule',
    { viewCode: 1, viewUrl: 'https://a.example' },
    ['handleWebWindowOpen', { data: { url: 'https://a.example' } }],
    false,
  ],
  ['pendingNotice', {}, undefined, true],
  [
    'pendingNotice',
    { webUrl: '/a', tenant_id: 't2' },
    ['launchApp', { url: '/a', appId: '', spaceId: 'q1', tenantId: 't2', moduleType: 1, isOfCentre: true }],
    true,
  ],
  [
    'pendingNotice',
    { webUrl: 'approval:7', businessData: { httpUrl: 'https://a.example/7' }, spaceId: 'q2' },
    ['launchApp', expect.objectContaining({ url: 'https://a.example/7', spaceId: 'q2' })],
    true,
  ],
])('opens of %s %j: %j', async (type, hit, expected, saved) => {
  await open(type, hit)
  expect(opened).toEqual(expected ? [expected] : [])
  expect(isSaved()).toBe(saved)
})

it('writes to nobody who may not be written to, unless there is a conversation', async () => {
  // Both members are on the list of those who may not be written to. They differ only in the
  // digest, which 1003 has and 1002 lacks.
  vi.spyOn(clientSession, 'executiveInfo').mockReturnValue(JSON.stringify({ sendMsgMemberIds: '1002,1003' }))
  search.cache.getDigestManager().updateCache({ id: '1003', type: 'chat' })
  await open('contacts', { memberId: '1002', name: '总裁' })
  expect([target(), isSaved()]).toEqual([undefined, false])
  await open('contacts', { memberId: '1003', name: '总监' })
  expect(target()).toMatchObject({ id: '1003' })
})

// Type 25 leads to the calendar or to one appointment, depending on type_detail. Deleted
// appointments and the invitation with pending 2 have no page, so their text is shown in place.
test.each([
  [{}, undefined],
  [{ type: 25, type_detail: 'schedule_delete' }, undefined],
  [{ type: 25, type_detail: 'schedule_invite', pending: '2' }, undefined],
  [{ type: 25, type_detail: 'calendar_share' }, 'switchTargetSchedule'],
  [{ type: 25, type_detail: 'schedule_remind', srcData: { sid: 's1', startTime: 5 } }, 'openSchedulePage'],
  [{ type: 7, url: 'https://a.example' }, 'launchApp'],
])('opens the notice %j, which is read then', async (zeqData, expected) => {
  // The check below reads the text of the whole body, where a notice shown by an earlier case
  // would still be found.
  document.body.innerHTML = ''
  const read = vi.spyOn(serviceApi.notifyCenter, 'settingRead').mockResolvedValue({} as never)
  const row = {
    id: 'n1',
    title: '计划',
    content: '下周一开始',
    status: 'UNREAD',
    room: 'notify_app',
    ctime: 1,
    zeqData: JSON.stringify(zeqData),
  }
  // The row must be stored as well, since the last check reads its status back from the database.
  await search.database.DBManager.notify.insertNotify({ ...row, notifyId: 'n1' })
  await open('workNotice', row)
  // These events accompany the opening of a hit and say nothing about its target, so they are
  // filtered out before the comparison.
  const known = ['closeSearchList', 'switchList', 'onSaveSearchRecord']
  const events = emitted.map(([name]) => name).filter(name => !known.includes(String(name)))
  expect([...events, ...opened.map(([name]) => name)]).toEqual(expected ? [expected] : [])
  // without a page of its own it is read at once
  expect(document.body.textContent?.includes('下周一开始')).toBe(!expected)
  // The call to the service is not checked for a launched page. The stored status must be READ in
  // all cases.
  if (expected !== 'launchApp') expect(read).toHaveBeenCalledOnce()
  expect(search.database.rows('SELECT status FROM notifyMessage')).toEqual([{ status: 'READ' }])
})
