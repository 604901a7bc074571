import { createPinia, setActivePinia } from 'pinia'
import { storage } from '#common/storage'
import { fakeShell } from '#common/testing/fakeShell'
import type { LoginReply } from '#http/loginRecords'
import { init } from '#http'
import { connectStore } from '#web/base'

/** What a page of the client finds when nobody is signed in, with a shell that takes everybody. */
export function startLoginStage(answers: Parameters<typeof fakeShell>[0] = {}) {
  storage.clear()
  document.body.innerHTML = ''
  setActivePinia(createPinia())
  connectStore()
  init({ onTokenExpired: () => {}, toast: () => {} })
  const shell = fakeShell({
    'korvane.setContext': () => undefined,
    'set-cookie': () => ({ success: true as const }),
    'clear-web-pages': async () => {},
    'seal-text': ({ text }) => `sealed ${text.length}`,
    'win-logon': async () => {},
    'store-get': () => undefined,
    'store-remove': () => {},
    ...answers,
  })
  Object.assign(globalThis, { korvane: shell.korvane, renderer: shell.renderer })
  return {
    ...shell,
    asked: (name: string) => shell.calls.filter(call => call.name === name).map(({ args }) => args[0]),
  }
}

/** The newest one: those that were answered are still fading. */
export const box = () => [...document.querySelectorAll('[role=alertdialog]')].at(-1)
/** Presses the button of the open box that says so. */
export const press = (text: string) =>
  [...(box()?.querySelectorAll('button') ?? [])].find(button => button.textContent?.trim() === text)?.click()

export const acceptedReply = (): LoginReply => ({
  accessTokenDto: { accessToken: 'T1', sn: 'S1', tenantId: 'home' },
  baseUserInfo: { memberId: 1001, userName: '王小明', userMobile: '13800001001', userEmail: 'w@x.example' },
  qzBaseDTO: { qzId: 810001, qzName: '星河科技' },
  hostList: [],
  locale: 'zh_CN',
})
