import { watch } from 'vue'
import { logger } from '#common/logger'
import { askShell } from '#common/shell'
import type { Theme } from '#common/userSetting'
import { saveUserSettings } from '#common/storedSettings'
import { isWebAddress } from '#http/address'
import { useUserStore } from '../store/user'
import { type ThemeType, themeTypes } from './themeType'

/** How a tenant wants the client to look, as its portal says it. */
export interface PortalTheme {
  pcEnable?: boolean | string
  /** "default", "defaultDark", or the name of a theme of the tenant's own. */
  currentTheme?: string
  /** Address of that theme's style sheet. */
  theme?: string
  textColor?: string
  themeContent?: string
}

const sheetId = 'theme-sheet'
const findSheet = () => document.getElementById(sheetId)
const shownLink = () => findSheet()?.getAttribute('href') ?? ''

function linkSheet(address: string) {
  if (address === shownLink()) return
  if (!address) return findSheet()?.remove()
  const sheet = findSheet() ?? document.createElement('link')
  Object.assign(sheet, { id: sheetId, rel: 'stylesheet', href: address })
  // after the kit's own values, so that the tenant's win
  document.head.append(sheet)
}

const typeOf = ({ currentTheme, theme }: Pick<Theme, 'currentTheme' | 'theme'>): ThemeType =>
  themeTypes.find(type => type === currentTheme) ?? (currentTheme || theme ? 'dts' : 'default')

/** An empty value gives way to the look's own. */
const setVariable = (name: string, value = '') => document.documentElement.style.setProperty(name, value)

function showTheme({ currentTheme, headerC, theme = '', primaryColor }: Theme) {
  document.body.setAttribute('theme-type', typeOf({ currentTheme, theme }))
  setVariable('--workbench-header-c', headerC)
  setVariable('--plet-color-primary', primaryColor)
  linkSheet(isWebAddress(theme) ? theme : '')
}

/** Shows a theme and remembers it. With `broadcast` the other windows follow. */
export function applyTheme(theme: Theme, broadcast = false, invoke = askShell) {
  showTheme(theme)
  const themeLink = shownLink()
  saveUserSettings({ themeLink, theme })
  if (!broadcast) return
  invoke('korvane.setContext', { themeLink }).catch((error: unknown) =>
    logger.error({ message: '同步主题失败', extra: { error } }),
  )
}

const colour = /#[\da-f]{3,8}\b|rgba?\([\d\s.,%/]+\)/i

let applied = 0
/** How often a theme was chosen: an answer from before the last time is an old one. */
export const countThemes = () => applied

/** Shows what the tenant's portal or its workbench page chose. */
export function applyPortalTheme(
  { pcEnable, currentTheme, theme, textColor, themeContent }: PortalTheme,
  invoke = askShell,
) {
  applied++
  const isOff = !pcEnable || pcEnable === 'false'
  const type = isOff ? 'default' : typeOf({ currentTheme, theme })
  const primaryColor = colour.exec(themeContent ?? '')?.[0]
  const own = { theme, headerC: textColor, primaryColor }
  applyTheme({ currentTheme: type, ...(type === 'dts' && own) }, true, invoke)
}

/** From the settings the page knows a tenant's theme before the portal has answered, and what other windows chose. */
export function followSavedTheme() {
  const user = useUserStore()
  return watch(
    () => user.userSetting.theme ?? user.userSetting.themeLink ?? '',
    saved => showTheme(typeof saved === 'string' ? { theme: saved } : saved),
    { immediate: true },
  )
}
