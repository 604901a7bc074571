/*
 * Runs the casting plug-in in a child process and carries calls and events between it and the
 * shell. The plug-in file is looked up and the process launched when casting is first wanted;
 * later calls go through `ask`, and what the process sends back becomes an event for the cast
 * window, a page to show or a log record. The methods share `running`, which holds the current
 * process and is empty before a launch, after `destroy` and after an unexpected exit.
 */
import { existsSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { BrowserType } from '#constant/browserKinds'
import { type CastEvent, type CastTarget, sessionEndOf } from '#constant/screenCast'
import { createRoomWindow } from '#main/meetings/roomWindow'
import { isMac, isWin } from '#main/platform'
import { startProcess } from '#main/plugins/startProcess'
import type { BrelWindow, Shell } from '#main/types'
import type { CastCall, CastMessage } from './messages'

const folder = () => {
  if (isMac) return 'plugins/bijiecast/mac'
  return `plugins/bijiecast/windows/${process.arch === 'ia32' ? 'lib_32' : 'lib_64'}`
}

/** Casts the screen to a receiver in the same network; the window that casts hears what becomes of it. */
export function createCastHost(shell: Shell) {
  const { logger } = shell.loggers
  let running: ReturnType<typeof launch> | undefined
  /** Of a stand-in's receiver. */
  const showPage = createRoomWindow(shell, '投屏', () => running?.ask({ call: 'stopAndNotifyWindow' }))

  /** The plug-in, or our own small one where the local service has a receiver for it. */
  function findPlugin(): string | undefined {
    const { standIns } = shell.deployment
    const file = shell.getAppPath(folder(), 'bjcast_project_addon.node')
    if ((isMac || isWin) && existsSync(file)) {
      const companion = join(isWin ? dirname(process.execPath) : '', 'bjsdk')
      if (!isWin || existsSync(companion)) return file
      logger.error('BJCastModule Korvane根目录没有找到 bjsdk 文件夹，投屏不可使用', { companion })
    }
    return standIns ? shell.getBuiltPath('main/bijieCast.js') : undefined
  }

  const tell = (event: CastEvent) =>
    shell.windowManager.get(BrowserType.CastWindow)?.webContents.send('bjcast-event', event)

  function launch(file: string) {
    const env = { ...process.env, KORVANE_STAND_INS: shell.deployment.standIns }
    const child = startProcess(shell.getBuiltPath('main/cast.js'), file, env)
    child.on('message', message => {
      const told = message as CastMessage
      if ('event' in told) tell(told.event)
      else if ('page' in told) void showPage(told.page)
      else logger[told.log](told.message, told.fields)
    })
    child.on('error', err => logger.error('投屏进程异常', { err }))
    child.once('exit', code => {
      void showPage(null)
      // `destroy` clears `running` before the process ends, so a wanted exit stops here. The same
      // holds for an old process once a new one has been launched: its exit must not clear the new
      // entry.
      if (running?.child !== child) return
      running = undefined
      logger.error('投屏进程意外退出', { code })
      tell(sessionEndOf(-1))
    })
    // A call for a process whose channel has closed is dropped, as sending would fail.
    return { child, ask: (call: CastCall) => void (child.connected && child.send(call)) }
  }

  function initialize() {
    // A running process is returned as it is, so a repeated call launches no second one. Without a
    // plug-in file the result is undefined, which `start` turns into a session end with code -3.
    const file = running ? undefined : findPlugin()
    if (!file) return running
    running = launch(file)
    running.ask({ call: 'initialize' })
    return running
  }

  function destroy() {
    running?.ask({ call: 'destroy' })
    running = undefined
  }

  /** Without its window nothing is cast, and nobody else could say so. */
  function endWith({ webContents }: BrelWindow) {
    const end = () => {
      // Both events may come for one window, and `destroy` may have run before them; the main
      // window hears of an end only if something was still running.
      if (!running) return
      destroy()
      const report = { target: 'mainWin', origin: 'castWin', type: 'casting', body: { casting: false } }
      shell.bus.emitToWin('renders-msg-tranlate', report, shell.windowManager.mainWindow)
    }
    webContents.once('closed', end)
    webContents.once('crashed', end)
  }

  shell.beforeQuit('castProcess', destroy)

  return {
    initialize(window: BrelWindow) {
      if (!running && initialize()) endWith(window)
    },
    start(target: CastTarget) {
      const caster = initialize()
      if (caster) caster.ask({ call: 'start', target })
      else tell({ type: 'sessionEnd', code: -3, msg: '未安装投屏组件' })
    },
    stop: () => running?.ask({ call: 'stop' }),
    stopAndNotifyWindow: () => running?.ask({ call: 'stopAndNotifyWindow' }),
    destroy,
  }
}
