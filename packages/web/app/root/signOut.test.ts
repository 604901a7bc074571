import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it } from 'vitest'
import { clientSession } from '#common/clientSession'
import { fakeShell } from '#common/testing/fakeShell'
import { useUserStore } from '#web/base'
import { signOutReason } from '#web/login/signIn/signOutReason'
import { createSignOut } from './signOut'

const user = { member_id: '7', name: '张伟', token: 'access', sign: 'sign', vlt_access_token: 'unified' }

beforeEach(async () => {
  setActivePinia(createPinia())
  useUserStore().update_userinfo({ userInfo: user })
  useUserStore().update_user_setting({
    shortcut: { showWin: { accelerator: 'Ctrl+Alt+S' }, screenCapture: {} },
  })
  await clientSession.setLogonUser(user)
})

function setUp({ fullScreen = false, mayClose = true, service = async (): Promise<unknown> => ({}) } = {}) {
  const shell = fakeShell({
    'win-isFullScreen': () => fullScreen,
    'win-setFullScreen': async () => {},
    'browser.mayCloseAll': () => mayClose,
  })
  const steps: string[] = []
  const signOut = createSignOut({
    ask: ((channel, ...args) => {
      steps.push(channel)
      return shell.korvane.invoke(channel, ...args)
    }) as typeof shell.korvane.invoke,
    tellService({ accessToken }) {
      steps.push(`service ${accessToken}`)
      return service()
    },
    sealUnsent: async () => void steps.push('unsent'),
    logOutOfChat: () => void steps.push('chat'),
    cover: () => void steps.push('cover'),
    isMac: false,
    wait: async duration => void steps.push(`wait ${duration}`),
    openLogin: () => void steps.push('login page'),
  })
  return { signOut, steps, calls: shell.calls }
}

it.each([
  ['fails', () => Promise.reject(new Error('no network'))],
  ['does not answer', () => new Promise(() => {})],
])('forgets the user in the shell and here, once, also when the service %s', async (_, service) => {
  const { signOut, steps, calls } = setUp({ service })
  await Promise.all([signOut(), signOut()])
  await signOut({ unAvailableToken: true })
  expect(steps.slice(0, 10)).toEqual([
    'browser.mayCloseAll',
    'browser.mayCloseAll',
    'cover',
    'korvane.setContext',
    'service access',
    'wait 5000',
    'gs-unRegister',
    'win-flashFrame',
    'unsent',
    'chat',
  ])
  expect(steps.slice(-2)).toEqual(['win-logout', 'login page'])
  expect(calls[2]!.args).toEqual([
    { userInfo: null, tenantId: '', spaceId: '', themeLink: '', zoomFactor: '' },
  ])
  expect(clientSession.getUnLoginUser()).toEqual({
    ...user,
    token: '',
    sign: '',
    vlt_access_token: '',
  })
})

it('stays with a page that holds what he has written, unless the session has ended', async () => {
  const { signOut, steps } = setUp({ mayClose: false })
  await signOut()
  expect(steps).toEqual(['browser.mayCloseAll'])
  await signOut({ reason: undefined })
  expect(steps.slice(1, 3)).toEqual(['cover', 'korvane.setContext'])
})

it('leaves the reason for the login page, which tells it once', async () => {
  await setUp().signOut({ unAvailableToken: true, reason: '<登录>已过期' })
  signOutReason.tell()
  signOutReason.tell()
  const boxes = [...document.querySelectorAll('[role=alertdialog]')]
  expect(boxes.map(box => box.textContent)).toEqual([expect.stringContaining('<登录>已过期')])
})

it('neither asks a service that has ended the session nor drops what was written; leaves full screen first', async () => {
  const { signOut, steps } = setUp({ fullScreen: true })
  await signOut({ unAvailableToken: true })
  for (const step of ['service access', 'unsent']) expect(steps).not.toContain(step)
  expect(steps.slice(-4)).toEqual(['win-setFullScreen', 'wait 300', 'win-logout', 'login page'])
})

it('keeps what was written for a member who has just read why he is signed out', async () => {
  const { signOut, steps } = setUp()
  await signOut({ reason: undefined })
  expect(steps).toContain('service access')
  expect(steps).not.toContain('unsent')
})
