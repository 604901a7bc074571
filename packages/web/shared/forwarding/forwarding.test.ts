/*
 * Follows forwarding from the picked targets to what the user reads about it. Each test starts
 * with a new store and a test cache that knows three contacts. Toasts and the dialog are looked up
 * in the document itself, so what one test shows may still stand there in the next.
 */
import { flushPromises } from '@vue/test-utils'
import { beforeEach, expect, it, vi } from 'vitest'
import { createPinia, setActivePinia } from 'pinia'
import { clientSession } from '#common/clientSession'
import { createTestCache } from '#im/cache/testing/testCache'
import { recordChanged } from '#web/base/recordSignals'
import { useCommonStore } from '#web/base/store/common'
import { filterExecutiveMembers } from './executiveMode'
import { buildForwardSummary, showForwardToast, tellReached } from './forwardToast'
import { normalizeSelectedMembers, splitNoCommonTenantMembers } from './targets'

type World = ReturnType<typeof createTestCache>
let cache: World['cache']
let pass: World['pass']
beforeEach(() => {
  setActivePinia(createPinia())
  // Hands changes in the cache to the record signals. `arrival.ts` watches send states through
  // them, and without this the last test would wait for a change it never hears of.
  const page = { changed: recordChanged, changedList: recordChanged }
  ;({ cache, pass } = createTestCache({ surroundings: { page } }))
  for (const [id, name] of [
    ['1', '总裁'],
    ['2', '朋友'],
    ['3', '同事'],
  ] as const) {
    cache.getRosterManager().updateCache({ id, name })
  }
})

it('makes one list of everything that was picked, without strangers', () => {
  // Contact 3 becomes a stranger: it should come back from the split and be missing from the list.
  // The entry with a name but no id should turn up in neither.
  cache.getRosterManager().updateCommonTenant({ id: '3', hasCommonTenant: false })
  const result = {
    members: [{ memberId: 1, userName: '总裁' }, { memberId: 3 }, { name: 'nobody' }],
    groups: [{ imGroupId: 'g', name: '群' }],
    collaborationGroups: [{ id: 'c', type: 'other' }],
    depts: [{ deptId: 'd', deptName: '部门' }],
    messageText: '请看',
  }
  // The split changes `result`, so it has to stand before the expectation on the whole list. It
  // gives back the records as they were picked, with the number 3, while the list holds ids as
  // text.
  expect(splitNoCommonTenantMembers(result)).toEqual([{ memberId: 3 }])
  expect(normalizeSelectedMembers(result)).toMatchObject([
    { member_id: '1', type: 'chat', name: '总裁', messageText: '请看' },
    { id: 'g', type: 'groupchat', groupType: 'group', groupName: '群' },
    { id: 'c', type: 'groupchat', groupType: 'cooperation' },
    { id: 'd', name: '部门' },
  ])
})

it('names as many targets as fit into a line', () => {
  const targets = ['一二三四五六七八九十', '一二三', '一二三四五六七八', '一'].map(name => ({ name }))
  const { totalName, forwardCount } = buildForwardSummary(targets, targets[1])
  expect([totalName, forwardCount]).toEqual(['一二三四五六...、一二三、一', 4])
})

it('claims nothing without a connection', () => {
  // Offline goes first, while no success text from this test can be in the document yet.
  for (const onLine of [false, true]) {
    useCommonStore().update_on_line(onLine)
    showForwardToast(buildForwardSummary([{ name: '李四' }], { name: '李四' }))
    expect(document.body.textContent?.includes('已转发给 李四')).toBe(onLine)
  }
})

it('asks before it leaves out leaders who take no new chats', () => {
  // One rule is a list and the other a text with commas, as both forms occur. Contacts 1 and 2 are
  // listed, but 2 is made a friend below and so stays allowed; 3 carries no `vltUserId` that could
  // match 'v3'. That leaves one restricted target of three.
  clientSession.executiveInfo(JSON.stringify({ sendMsgMemberIds: ['1', '2'], sendMsgUserIds: 'x,v3' }))
  cache.getRosterManager().get('2')!.rosterType = 'friend'
  const proceed = vi.fn()
  const all = ['1', '2', '3'].map(member_id => ({ member_id }))
  filterExecutiveMembers(all, proceed)
  expect(proceed).not.toHaveBeenCalled()
  const box = document.querySelector('[role=alertdialog]')
  expect(box?.textContent).toContain('共选3人，1人已设置高管模式')
  const buttons = [...(box?.querySelectorAll('button') ?? [])]
  buttons.find(({ textContent }) => textContent?.trim() === '确定')?.click()
  expect(proceed.mock.calls).toEqual([[all.slice(1)]])

  // With nobody restricted there is no question, and `proceed` gets the targets at once.
  filterExecutiveMembers(all.slice(1), proceed)
  expect(proceed).toHaveBeenLastCalledWith(all.slice(1))
})

it('claims nothing before the service has taken the message', async () => {
  document.body.innerHTML = ''
  // Offline, `reachedOf` would count everybody without waiting for the messages.
  useCommonStore().update_on_line(true)
  const messages = cache.getMessageManager()
  const sent = (id: string, to: string) =>
    messages.updateCache({
      id,
      to,
      from: '9',
      type: 'chat',
      sendState: 'sendStart',
      data: { contentType: 2 },
    })
  sent('a', '2')
  sent('b', '3')
  const told = tellReached([
    { member_id: '2', name: '朋友' },
    { member_id: '3', name: '同事' },
  ])
  await flushPromises()
  expect(document.body.textContent).toBe('')
  // Any state but 'sendStart' and 'sendError' counts as taken by the service.
  messages.updateCache({ id: 'a', sendState: 'unreaded' })
  messages.updateCache({ id: 'b', sendState: 'sendError' })
  await pass(100)
  await told
  expect(document.body.textContent).toContain('已转发给 朋友')
  expect(document.body.textContent).not.toContain('同事')
})
