/*
 * Follows a theme from the portal's answer to the page, the saved settings and the shell, and back
 * from the settings to the page. `applyPortalTheme` reduces the answer to a theme, and
 * `applyTheme` shows, saves and broadcasts it; `followSavedTheme` shows whatever the settings
 * hold. The tests share one document, so what one theme leaves behind would show in the next.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { nextTick } from 'vue'
import { fakeShell } from '#common/testing/fakeShell'
import { vuexBridge } from '#common/vuexBridge'
import { connectStore, useUserStore } from '../store/index'
import { type PortalTheme, applyPortalTheme, applyTheme, followSavedTheme } from './applyTheme'

const sheet = 'https://cdn.example.com/designtokens.css'
const own: PortalTheme = {
  pcEnable: true,
  currentTheme: 'ocean',
  theme: sheet,
  textColor: '#fff',
  themeContent: '#1f6f5c',
}

const shown = () => {
  const style = document.documentElement.style
  return {
    type: document.body.getAttribute('theme-type'),
    primary: style.getPropertyValue('--plet-color-primary'),
    header: style.getPropertyValue('--workbench-header-c'),
    link: document.querySelector('link[rel=stylesheet]')?.getAttribute('href') ?? '',
  }
}
const plain = (type: string) => ({ type, primary: '', header: '', link: '' })

beforeEach(() => {
  setActivePinia(createPinia())
  connectStore()
})
afterEach(() => vuexBridge.connect())

it.each<[string, PortalTheme, ReturnType<typeof shown>]>([
  ['nothing', {}, plain('default')],
  ['a theme that is off', { ...own, pcEnable: 'false' }, plain('default')],
  ['the dark look', { ...own, currentTheme: 'defaultDark' }, plain('defaultDark')],
  ['a theme of its own', own, { type: 'dts', primary: '#1f6f5c', header: '#fff', link: sheet }],
  [
    'a theme whose sheet knows the colour',
    { ...own, themeContent: undefined },
    { type: 'dts', primary: '', header: '#fff', link: sheet },
  ],
  [
    'a sheet that no web server has',
    { ...own, theme: 'file:///etc/passwd' },
    { type: 'dts', primary: '#1f6f5c', header: '#fff', link: '' },
  ],
])('shows, saves and tells the shell what a portal wants with %s', (_, theme, expected) => {
  const shell = fakeShell({ 'korvane.setContext': () => undefined })
  // The full theme goes first, so that each case must also clear the colours and the sheet it does
  // not set.
  applyPortalTheme(own, shell.korvane.invoke)
  applyPortalTheme(theme, shell.korvane.invoke)
  expect(shown()).toEqual(expected)
  expect(document.querySelectorAll('link[rel=stylesheet]').length).toBe(expected.link ? 1 : 0)
  expect(useUserStore().userSetting.themeLink).toBe(expected.link)
  expect(shell.calls.at(-1)?.args).toEqual([{ themeLink: expected.link }])
})

it('follows the saved theme, and leaves alone what it shows already', async () => {
  const user = useUserStore()
  user.update_user_setting({ themeLink: sheet })
  const stop = followSavedTheme()
  // The settings hold only an address here. A sheet without a theme name counts as 'dts'.
  expect(shown()).toMatchObject({ type: 'dts', link: sheet })
  user.update_user_setting({})
  // The watcher runs after the change, not during it.
  await nextTick()
  expect(shown()).toEqual(plain('default'))

  applyTheme({ currentTheme: 'defaultDark' })
  await nextTick()
  expect(shown()).toEqual(plain('defaultDark'))
  stop()

  const saved = user.userSetting
  user.update_user_setting({})
  // Starts following and stops at once: the immediate first run alone must set the look.
  followSavedTheme()()
  expect(shown()).toEqual(plain('default'))
  user.update_user_setting(saved)
  // `themeLink` is '' in these settings, so the dark look can come back only from the saved
  // `theme`, which is read first.
  followSavedTheme()()
  expect(shown()).toEqual(plain('defaultDark'))
})
