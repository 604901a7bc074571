import { hostname, networkInterfaces, release, version } from 'node:os'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import type { LanguageTable, NetProxySetting } from '#constant/records'
import { autoConvert } from '#main/fileAssociation'
import { openExternalSafe } from '#main/openExternal'
import { isMac, isWin } from '#main/platform'
import { defineActions, type Shell } from '#main/types'

interface Key {
  key: string
}
type FolderName = 'userData' | 'downloads' | 'desktop' | 'home' | 'temp' | 'exe'

const macAddress = () =>
  Object.values(networkInterfaces())
    .flat()
    .find(address => address && !address.internal)?.mac

/** The proxy has its own actions, which keep its password sealed. */
function checkedKey(key: string) {
  if (key === 'net-proxy') throw new Error(`'${key}' cannot be reached here`)
  return key
}

/** What pages ask of the client and the computer as a whole. */
export function applicationActions(shell: Shell) {
  const { getAppPath, loggers, mainStore, netProxy } = shell
  const { desktop } = shell.runtime
  const { application } = desktop

  return defineActions({
    'app-getPath': (_window, { name }: { name: FolderName }) => application.folder(name),
    'app-getAppPath': () => getAppPath(),
    'get-resource-path': (_window, ...parts: string[] | [string[]]) =>
      getAppPath(...parts.flat().filter(part => typeof part === 'string')),
    /** For web views, which take the client's pages as files. */
    'get-url': (_window, { entryName }: { entryName: string }) =>
      URL.canParse(entryName)
        ? entryName
        : pathToFileURL(shell.getBuiltPath('renderer', join('/', entryName))).href,
    'app-quit': () => shell.quit(),
    'app-quitAndRelaunch': () => shell.quitAndRelaunch(),

    'app-dock-setBadge': (_window, { text }: { text: string }) => {
      if (isMac) application.setBadge(Number.parseInt(text, 10) || 0)
    },
    'app-getLoginItemSettings': () => application.loginItem(),
    'app-setLoginItemSettings': (
      _window,
      { openAtLogin, openAsHidden }: { openAtLogin: boolean; openAsHidden?: boolean },
    ) =>
      application.setLoginItem({
        openAtLogin: typeof openAtLogin === 'boolean' ? openAtLogin : true,
        openAsHidden,
        command: shell.startCommand,
      }),

    'store-get': (_window, { key }: Key) => mainStore.get(key),
    'store-set': (_window, { key, value }: Key & { value: unknown }) => void mainStore.set(key, value),
    'store-remove': (_window, { key }: Key) => void mainStore.delete(key),
    'get-file-cache': (_window, { key }: Key) => shell.configuration().get(checkedKey(key)),
    'set-file-cache': (_window, { key, value }: Key & { value: unknown }) =>
      shell.configuration().set(checkedKey(key), value),
    'update-dot-env': (_window, entries: { key: string; value: string }[]) => shell.updateDotEnv(entries),

    'seek-deployment': () => shell.seekDeployment(),
    'get-client-info': () => ({
      mac: macAddress(),
      hostname: hostname(),
      osversion: release(),
      osname: version(),
    }),
    /** Only HarmonyOS asks for folders. */
    'request-directory-permission': () => {},
    'get-screen-access-status': () => application.mediaAccess('screen'),
    'get-bluetooth-access-status': () => (isMac ? application.mediaAccess('bluetooth') : 'authorized'),
    'open-privacy-preferences': (_window, pane: 'Bluetooth' | 'ScreenCapture') => {
      if (pane === 'Bluetooth' || pane === 'ScreenCapture') application.openSystemSettings(`Privacy_${pane}`)
    },

    'get-net-proxy': () => netProxy.get(),
    'set-net-proxy': (_window, setting: NetProxySetting) => netProxy.set(setting),
    'seal-text': (_window, { text }: { text: string }) => desktop.vault.seal(text),
    /** Empty for a text that was not sealed here. */
    'unseal-text': (_window, { text }: { text: string }) => desktop.vault.unseal(text).catch(() => ''),

    'edit-regedit': () => {
      if (!isWin) return
      autoConvert(loggers.logger, {
        exePath: getAppPath('plugins/zhumuSDK/win/zTscoder.exe'),
        exeIcon: getAppPath('plugins/zhumuSDK/win/logo.png'),
        fileName: '.meetingrec',
      })
    },
    'shell-openExternal': (_window, { url }: { url: string; options?: object }) =>
      openExternalSafe(shell, url),
    'dataSync.languages': (_window, table: LanguageTable) => {
      shell.setLang(table)
      shell.trayIcon.relabel()
      loggers.logger.info('设置托盘菜单语言成功(dataSync.languages)')
      return true
    },
  })
}
