import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { isLinux, isMac, isWin } from '#main/platform'
import { startPlugin } from '#main/plugins/pluginProcess'
import type { Shell } from '#main/types'
import { createRoomWindow } from './roomWindow'
import { findPlugin, linuxSurroundings, tencentFolders } from './surroundings'
import { createTencentHost, type PluginEvents } from './tencentHost'
import { createZhumuHost } from './zhumuHost'

/** A program that hangs must not keep the client from writing what it has to. */
const farewellPatience = 1500

const zhumuFolders = () => (isMac ? ['plugins/zhumuSDK/mac'] : isWin ? ['plugins/zhumuSDK/win'] : [])

/** The programs of both providers of meetings, each in a process of its own. */
export function createMeetingHosts(shell: Shell) {
  const { logger } = shell.loggers
  const program = shell.getBuiltPath('main/plugin.js')
  const installed = (folders: string[]) => findPlugin(folders.map(folder => shell.getAppPath(folder)))
  const missing = () => new Error(shell.getLang('未安装视频会议组件'))

  // The callback names hosts that are declared further down. That works because it runs only when
  // the window closes, long after both exist. The window does not know whose meeting it showed, so
  // both are told to leave.
  const showRoom = createRoomWindow(shell, '视频会议', () => {
    void tencent.leaveMeeting()
    void zhumu.closeMeeting()
  })

  /** Where nothing is installed, the local service has a small one of our own. */
  function startStandIn(name: 'tencentMeeting' | 'zhumuMeeting', { onHeard, onEnd }: PluginEvents) {
    const { standIns } = shell.deployment
    if (!standIns) throw missing()
    return startPlugin({
      program,
      file: shell.getBuiltPath(`main/${name}.js`),
      env: { ...process.env, KORVANE_STAND_INS: standIns },
      onHeard,
      onPage: address => void showRoom(address),
      onEnd() {
        // The program's page is of no use once the program has ended, so the window goes as well,
        // before the host hears of the end.
        void showRoom(null)
        onEnd()
      },
    })
  }

  const tencent = createTencentHost({
    async startPlugin(events) {
      const file = installed(tencentFolders())
      if (!file) return { plugin: startStandIn('tencentMeeting', events), isUnsupported: false }
      const base = shell.getAppPath(tencentFolders()[0]!)
      // Only Linux needs an environment prepared for the program, and only there can the system
      // turn out to be unsupported. Elsewhere the program gets the client's own environment.
      const { env, isUnsupported } = isLinux
        ? await linuxSurroundings(base, process.env, logger)
        : { env: process.env, isUnsupported: false }
      return { plugin: startPlugin({ program, file, env, ...events }), isUnsupported }
    },
    tell: data =>
      shell.bus.emitToWin(
        'tencent-callback',
        { action: 'tencent-callback', data },
        shell.windowManager.mainWindow,
      ),
    isLinux,
    logger,
  })

  const zhumu = createZhumuHost({
    async startPlugin(events) {
      const file = installed(zhumuFolders())
      // there is no such program for Linux
      if (!file && isLinux) throw missing()
      if (!file) return { plugin: startStandIn('zhumuMeeting', events) }
      return { plugin: startPlugin({ program, file, env: process.env, ...events }) }
    },
    tell: (window, result) =>
      shell.bus.emitToWin('zhumu-callback', { action: 'zhumu-callback', data: result }, window),
    // A function, so that the text is looked up when it is needed and not when the host is made.
    endText: () => shell.getLang('视频会议组件意外退出，请重试'),
    logger,
  })

  shell.beforeQuit('meetings', async () => {
    // Settled rather than all: if one provider fails to leave, the other is still waited for and
    // quitting goes on.
    const left = Promise.allSettled([zhumu.closeMeeting(), tencent.unIniteSDK({ force: true })])
    // Whichever comes first, the farewells or 1500 ms. The timer is not referenced, so it does not
    // itself keep the process alive.
    await Promise.race([left, sleep(farewellPatience, undefined, { ref: false })])
    // Closing the room this way does not count as the user leaving, so the callback above is not
    // run a second time.
    await showRoom(null)
    zhumu.stop()
    tencent.stop()
  })

  return {
    tencent,
    zhumu,
    /** Where the second provider's program writes its log. */
    zhumuLog: join(shell.runtime.desktop.application.folder('userData'), 'log/zhumuMeeting.txt'),
  }
}
