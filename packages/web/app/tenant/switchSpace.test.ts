/*
 * Runs the change of space against a recording service, a fake shell and new stores, and checks
 * which steps happen and in what order. The service handler, the shell's fakes and the bus
 * listener all write to one shared log, so a test can compare a whole switch with an exact list.
 * The id of the space chooses the reply: 8 is refused, 9 asks for a second factor, and the others
 * are accepted. Most tests call the function that is handed its dialog; the last goes through the
 * page's action, which first asks about unfinished writing.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterAll, beforeEach, expect, it, vi } from 'vitest'
import { clientSession } from '#common/clientSession'
import { $eventbus } from '#common/eventbus'
import type { GuestView } from '#constant/pageRuntime'
import type { SpaceRecord } from '#common/records'
import { fakeShell } from '#common/testing/fakeShell'
import { connectService, startRecorder } from '#http/testing/recorder'
import { createTestCache } from '#im/cache/testing/testCache'
import { connectStore, useUserStore } from '#web/base'
import { useSessionStore } from '#web/base/store/session'
import { hostedViews } from '#web/shared/web-container/writtenTexts'
import { switchSpace } from './actions'
import { switchSpace as switchTo } from './switchSpace'

/**
 * Each field is derived from the id, so an entry such as `settings of t2` shows which space's
 * tenant a request was made for.
 */
const space = (id: string): SpaceRecord => ({
  id,
  name: `Space ${id}`,
  tenantId: `t${id}`,
  identity: `i${id}`,
})
/**
 * Both replies carry code 7. The length of `doubleLoginList` decides: none leads to a toast with
 * the message, one entry to the question about the second factor.
 */
const refusals: Record<string, object> = {
  8: { code: 7, message: '您不在该空间中', data: { extendErrorMsg: { doubleLoginList: [] } } },
  9: {
    code: 7,
    message: '需要验证',
    data: { extendErrorMsg: { doubleLoginList: [{ loginDoubleType: 'TFA_WAY_MFA' }], doubleToken: 'D' } },
  },
}
const accepted = {
  deptId: 'd',
  vltAccessTokenVersion: 'v',
  a00info: { defaultLocale: 'en_US' },
  hostList: ['x.example'],
  mdc: {},
}

/** What happened, in its order. */
const log: string[] = []
const service = await startRecorder(({ path, query, headers }) => {
  const name = path.split('/').at(-1)
  // The tenant is read from the request's header, so the entry also proves that requests already
  // go out under the new tenant.
  if (name === 'tenantSetting') log.push(`settings of ${headers.tenantid}`)
  if (name !== 'switchSpace') return { body: { code: 0, data: {} } }
  log.push(`switch to ${query.qzId}`)
  // The first space answers 50 ms late, which would let the second overtake it if switches did not
  // wait for their turn.
  return { body: refusals[query.qzId!] ?? { code: 0, data: accepted }, delay: query.qzId === '1' ? 50 : 0 }
})
afterAll(() => service.stop())

// Registered once for all tests; inside `beforeEach` it would log `changed` once more with each
// test.
$eventbus.$on('onSpaceChanged', () => log.push('changed'))
const openDialog = vi.fn<Parameters<typeof switchTo>[1]>()

beforeEach(() => {
  connectService(service.url)
  setActivePinia(createPinia())
  connectStore()
  createTestCache()
  const shell = fakeShell({
    'korvane.setContext'({ spaceId, apiDomains }) {
      // One switch sets the context twice, first with the space and later with the addresses,
      // hence two separate entries.
      if (spaceId) log.push(`context ${spaceId}`)
      if (apiDomains) log.push('domains')
    },
    'set-cookie': () => (log.push('cookies'), { success: true as const }),
    'seal-text': ({ text }) => text,
  })
  Object.assign(globalThis, shell)
  const userInfo = { member_id: '1001', token: 'T', tenant_id: 'home', qz_id: '7', waterMarkUrl: 'old' }
  useUserStore().update_userinfo({ userInfo })
  // Emptied after the stores are filled, so that nothing from the setup counts as a step of the
  // switch.
  log.length = 0
  document.body.innerHTML = ''
})

const arrival = (id: string) => [`context ${id}`, 'cookies', 'domains', `settings of t${id}`, 'changed']

it('lets the page hear of a new space once all of it is in place, one switch after the other', async () => {
  // a double click on the second
  const clicks = ['1', '2', '2'].map(id => switchTo(space(id), openDialog))
  // The third click has the id and identity of the second and gets its promise, so three clicks
  // make two switches.
  await Promise.all(clicks)
  expect(log).toEqual(['switch to 1', ...arrival('1'), 'switch to 2', ...arrival('2')])
  const { userInfo } = useUserStore()
  expect(userInfo).toMatchObject({
    member_id: '1001',
    qz_name: 'Space 2',
    qz_id: '2',
    tenant_id: 't2',
    identityId: 'i2',
    dept_id: 'd',
    vlt_access_token: 'v',
    defaultLocale: 'en_US',
    waterMarkUrl: '',
  })
  expect(clientSession.getUnLoginUser()).toMatchObject({ qz_id: '2', token: 'T' })
})

it('goes on to another identity in the space to which it is on its way', async () => {
  const identities = ['a', 'b'].map(identity => ({ ...space('1'), identity }))
  await Promise.all(identities.map(each => switchTo(each, openDialog)))
  // Each switch logs six entries, the request and the five of `arrival`; two identities in one
  // space therefore make 12.
  expect([log.length, useUserStore().userInfo.identityId]).toEqual([12, 'b'])
})

it('stays where it is when the service refuses, and says why', async () => {
  await switchTo(space('8'), openDialog)
  expect([log, useUserStore().userInfo.qz_id]).toEqual([['switch to 8'], '7'])
  expect(document.body.textContent).toContain('您不在该空间中')
})

it('does not bring back who has signed out meanwhile', async () => {
  const switched = switchTo(space('1'), openDialog)
  // Set while the reply is still under way. The switch looks at it before it writes anything, so
  // only the request is logged.
  useSessionStore().isLeaving = true
  await switched
  expect([log, useUserStore().userInfo.qz_id]).toEqual([['switch to 1'], '7'])
})

it('goes on with the second factor that a space asks for', async () => {
  await switchTo(space('9'), openDialog)
  // The switch has already ended here; the dialog waits for the button of the question.
  expect(openDialog).not.toHaveBeenCalled()
  // whatever language the earlier spaces have brought
  document.querySelector<HTMLElement>('.confirm-wrapper .theme-btn')!.click()
  const [request] = openDialog.mock.lastCall!
  expect(request).toMatchObject({ doubleToken: 'D', qzInfo: { id: '9' } })
  expect(log).toEqual(['switch to 9'])
  request.success(accepted)
  // `success` returns nothing to await, so the log is polled until the space is in place.
  await vi.waitFor(() => expect(log).toEqual(['switch to 9', ...arrival('9')]))
})

it('asks before it takes along what is half written in a page of the company', async () => {
  document.body.innerHTML = '<div class="hosting-page"><p></p></div>'
  const writing = {
    element: document.querySelector('p')!,
    evaluate: async () => false,
    // One frame that answers true is enough for the question, though the page itself answers
    // false.
    evaluateInFrames: async () => [false, true],
  }
  hostedViews.add(writing as unknown as GuestView)
  const press = async (answer: string) => {
    // a double click
    const switched = Promise.all([switchSpace(space('1')), switchSpace(space('1'))])
    const buttons = await vi.waitFor(() => {
      const found = document.querySelectorAll<HTMLElement>(`.confirm-wrapper ${answer}`)
      // Two clicks must put the question only once.
      expect(found).toHaveLength(1)
      return found
    })
    buttons[0]!.click()
    await switched
    // Without this wait the next `press` could find the buttons of the question just answered.
    await vi.waitFor(() => expect(document.querySelector('.confirm-wrapper')).toBeNull())
  }
  await press('.close')
  expect(log).toEqual([])
  await press('.theme-btn')
  expect(log).toEqual(['switch to 1', ...arrival('1')])

  // nobody can have written in a page whose site has not answered yet
  Object.assign(writing, { url: '', evaluate: () => new Promise(() => {}) })
  log.length = 0
  // `evaluate` now never settles, so this line would hang if the switch waited for it.
  await switchSpace(space('2'))
  expect(log).toEqual(['switch to 2', ...arrival('2')])
  hostedViews.clear()
})
