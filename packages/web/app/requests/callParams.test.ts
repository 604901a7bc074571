/*
 * Checks what a link or a service's page can make the page do. The page actions, the event bus and
 * the router are replaced by recorders that write into one shared list, so a case passes when that
 * list holds exactly the expected entry, or nothing. The helper dispatch plays the user as well:
 * it clicks the button with the given answer whenever a question appears.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it, vi } from 'vitest'
import type { Router } from 'vue-router'
import { appConfig } from '#common/appConfig'
import { deploymentSettings } from '#common/deployment'
import { $eventbus } from '#common/eventbus'
import { logger } from '#common/logger'
import { pageActions } from '#common/pageActions'
import { createTestCache } from '#im/cache/testing/testCache'
import { connectStore, useCommonStore, useTenantStore, useUserStore } from '#web/base'
import { dispatchCallParams, dispatchServiceCall } from './callParams'

/**
 * The recorders below keep hold of this array, so it is emptied in place before each test and not
 * replaced.
 */
const done: unknown[] = []
/**
 * Has the shape that ownedBy wants: an async owner that yields the function to run.
 */
const note = (name: string) => async () => (options: unknown) => void done.push([name, options])
pageActions.startVideoMeeting.ownedBy(note('meeting'))
pageActions.openMeetingChooser.ownedBy(note('chooser'))
pageActions.startBjCast.ownedBy(note('cast'))
pageActions.openSchedulePage.ownedBy(note('schedule'))
$eventbus.$on('goToMessage', target => void done.push(['open', target]))
const router = { replace: (place: unknown) => void done.push(['route', place]) } as unknown as Router

// The addresses in the cases are judged against these hosts. Being on the store's host or
// elsewhere on the portal is not enough for the library to open.
appConfig.dovHost = 'https://portal.company.example'
deploymentSettings.stages.production.objectStorageHost = 'https://store.company.example'
const files = 'https://portal.company.example/sorrel-ec-file'
const library = { zeqType: 'library', fids: '1' }
/**
 * Tenant and user agree with the signed-in user below, which openAgent insists on.
 */
const agent = { zeqType: 'agent', tenantId: 't', vltUserId: 'v', staffId: 's' }
const mine = { member_id: '1001', tenant_id: 't', vlt_user_id: 'v', qz_id: '7' }

beforeEach(() => {
  setActivePinia(createPinia())
  // Only '2001' has a card. For '999' the request succeeds without one, which means that there is
  // no such person.
  const { cache } = createTestCache({
    chat: { getBatchVCards: ({ id, success }) => success?.(id === '2001' ? { id } : undefined) },
  })
  // Group '123' is held in the cache and 'foreign' is not; the stubbed update brings nothing, so
  // it stays unknown.
  const groups = cache.getGroupManager()
  groups.updateCache({ id: '123', name: '项目' })
  vi.spyOn(groups, 'syncUpdateCache').mockResolvedValue(undefined)
  connectStore()
  useUserStore().update_userinfo({ userInfo: mine })
  // Puts the library into the navigation, without which openLibrary returns early.
  const entry = { serviceCode: 'xt_xwk_pc', name: '文库' }
  useTenantStore().updateNavmenu({
    navMenu: { tenantMenuList: [entry], personalMenuList: [], sysMenuList: [] },
  })
  done.length = 0
  document.body.innerHTML = ''
})

/** What a link asks for, and what the user answers where he is asked. */
async function dispatch(params: Record<string, string>, answer = '确定') {
  useCommonStore().update_call_params({ ...params, time: 1 })
  const buttons = () => [...document.querySelectorAll<HTMLElement>('.confirm-wrapper button')]
  // Keeps looking while the dispatch is waiting, since the question appears at some later moment.
  // Where none is asked, nothing is clicked.
  const user = setInterval(() =>
    buttons()
      .find(({ textContent }) => textContent.trim() === answer)
      ?.click(),
  )
  await dispatchCallParams(params, router)
  clearInterval(user)
  // Holds for refused and unknown requests too, because the parameters are cleared before anything
  // is decided.
  expect(useCommonStore().callParams).toBeNull()
}

/**
 * What startZhumu hands over when the link gives neither a way nor a number: joining, with code 0.
 */
const join = { openType: 0, source: 2, inviteType: 1, meetingCode: 0 }
// A row without a second element expects that nothing at all is recorded.
it.each<[Record<string, string>, unknown?]>([
  [{ zeqType: 'zhumu', showMeetingDialog: '1', inviteType: '1' }, ['chooser', { inviteType: 1 }]],
  [{ zeqType: 'zhumu' }, ['meeting', join]],
  [
    { zeqType: 'zhumu', inviteType: '1', meetingNum: '42' },
    ['meeting', { ...join, inviteType: '1', meetingCode: '42' }],
  ],
  [
    { zeqType: 'tencentMeeting', joinUrl: 'https://m' },
    ['meeting', { openType: 1, source: 2, inviteType: '1', meetingCode: 0, joinUrl: 'https://m' }],
  ],
  [
    { ...library, type: 'UPLOAD_NEW_VERSION', nativeFileList: '/etc' },
    ['route', { path: '/main/library', query: { fids: '1' } }],
  ],
  [{ zeqType: 'library', url: `${files}/zul-wh/file/index.html#/x` }, ['route', expect.anything()]],
  [{ ...library, url: 'https://portal.company.example/sorrel-ec-link/group/pc/exit?gid=7' }],
  [{ ...library, url: `${files}/zul-wh/file/../../rest/exit` }],
  [{ ...library, url: 'https://files.company.example/a' }],
  [{ ...library, url: 'https://store.company.example/anybodys.html' }],
  [{ ...library, url: 'https://other.example/?a=https://portal.company.example' }],
  [{ ...library, url: 'file:///etc/passwd' }],
  [{ ...library, url: 'portal.company.example' }],
  [
    { zeqType: 'chat', id: '123', type: 'groupchat', msg: '你好' },
    ['route', expect.objectContaining({ name: 'IM', params: { id: '123', type: 'groupchat', status: '0' } })],
  ],
  [{ zeqType: 'chat', id: 'foreign', type: 'groupchat' }],
  [{ zeqType: 'chat', id: '2001', type: 'chat' }, ['route', expect.objectContaining({ name: 'IM' })]],
  [{ zeqType: 'chat', id: '999', type: 'chat' }],
  [agent, ['open', { id: 's', type: 'pubaccount', stick: true }]],
  [{ ...agent, vltUserId: '' }],
  [{ zeqType: 'openKorvaneCast', vltUserId: 'v', qzId: '7' }, ['cast', {}]],
  [{ zeqType: 'openSchedule' }, ['schedule', {}]],
  [{ zeqType: 'constructor' }],
])('does what a link asks for: %o', async (params, expected) => {
  await dispatch(params)
  expect(done).toEqual(expected ? [expected] : [])
})

it('opens no meeting and downloads nothing that the user does not want, unless the service’s page asks', async () => {
  const wishes: Record<string, string>[] = [
    { zeqType: 'zhumu' },
    { zeqType: 'tencentMeeting', joinUrl: 'https://m' },
    library,
  ]
  // Each wish is turned down, so neither a meeting nor a route may be recorded.
  for (const wish of wishes) await dispatch(wish, '取消')
  expect(done).toEqual([])
  // No one clicks here: the same wishes go through without a question and leave one record each,
  // three in all.
  for (const wish of wishes) await dispatchServiceCall(wish, router)
  expect(done).toHaveLength(wishes.length)
})

it('does nothing for another user or space, nor without a number to join, and says so', async () => {
  for (const [params, text] of [
    [{ ...agent, vltUserId: 'other' }, '当前用户信息不一致'],
    [{ zeqType: 'openSchedule', qzId: '8' }, '当前用户信息不一致'],
    [{ zeqType: 'zhumu', inviteType: '1' }, '未找到会议号'],
  ] as const) {
    // Removes the message of the case before, which could otherwise satisfy the check.
    document.body.innerHTML = ''
    await dispatch(params)
    expect([done, document.body.textContent]).toEqual([[], expect.stringContaining(text)])
  }
})

it('keeps the values of a link out of the log', async () => {
  const logged = vi.spyOn(logger, 'info')
  await dispatch({ zeqType: 'tencentMeeting', joinUrl: 'https://secret' })
  expect(JSON.stringify(logged.mock.calls)).not.toContain('secret')
})
