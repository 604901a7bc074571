import { join } from 'node:path'
import type { UpdateMessage } from '#constant/channels/update'
import { isRefused, refusals } from '#constant/upgrade'
import type { Installation } from '#main/installation'
import { isMac } from '#main/platform'
import type { Logger, Shell } from '#main/types'
import { createBundleSwap } from '#main/update/bundleSwap'
import { FeedUpdater } from '#main/update/feedUpdater'
import { createLauncher, type Launcher } from '#main/update/launcher'
import { packageOwnerOf, registerPackageChannels } from '#main/update/packages'
import { createPackageUpdater } from '#main/update/packageUpdater'
import { readPublisher } from '#main/update/publisher'
import { createUpdateLog } from '#main/update/updateLog'
import { runTool } from '#runtime/desktop/runTool'
import type { Page } from '#runtime/types'

function registerIncrementalChannels({ router }: Shell, launcher: Launcher, log: Logger) {
  const sendTo = (page: Page) => (message: UpdateMessage) => page.send('update.sendRendererMessage', message)
  const missing = { type: 'update.incError', des: 'No update process!' } as const
  router.on('update.incStartUp', (from, { manifest }) => {
    log.info('增量更新: IncStartUp')
    void launcher.startUp({ manifest, sendRendererMessage: sendTo(from) })
  })
  router.on('update.incImmediateUpdate', from => {
    log.info('增量更新: IncImmediateUpdate')
    if (!launcher.upgrade()) sendTo(from)(missing)
  })
  router.on('update.incNextUpdate', from => {
    log.info('增量更新: IncNextUpdate')
    if (!launcher.nextUpgrade()) sendTo(from)(missing)
  })
  router.on('update.incClearCache', () => {
    log.info('增量更新: IncClearCache')
    launcher.cleanUpdateCache()
  })
}

/** Everything that brings a newer client onto this computer. */
export function registerUpdates(shell: Shell, installation: Installation): Launcher {
  const { router, runtime, netProxy, windowManager } = shell
  const { desktop } = runtime
  const userData = desktop.application.folder('userData')
  const log = createUpdateLog(shell.ctx.logPath)
  const running = { version: installation.version, build: installation.buildVersion }
  // a client that runs from its sources has an installation for each profile
  const publisher = () => readPublisher(installation.isPackaged ? installation.root : userData, log)
  const ownerOf = packageOwnerOf(shell, publisher, running, log)
  registerPackageChannels(shell, log, ownerOf)

  const swap = createBundleSwap({
    isPackaged: installation.isPackaged,
    isMac,
    execPath: process.execPath,
    log,
    run: runTool,
    running,
    signatureOf: bundle => desktop.signatureOf(bundle, ''),
    quit: () => shell.quit(),
  })
  const answerTo = async (kind: 'ZIP' | 'DMG', path: string, apply: (path: string) => Promise<void>) => {
    log.info(`${kind}升级: ${kind === 'ZIP' ? 'ZipApply' : 'DmgApply'}`, { path })
    try {
      await apply(path)
      return { success: true } as const
    } catch (error) {
      log.error(`${kind}升级失败`, { error })
      return { success: false, error: (error as Error).message } as const
    }
  }
  router.handle('update.zipApply', (_from, { zipPath }) => answerTo('ZIP', zipPath, swap.applyZipUpdate))
  router.handle('update.dmgApply', (_from, { dmgPath }) => answerTo('DMG', dmgPath, swap.applyDmgUpdate))

  const updater = new FeedUpdater({
    running,
    folder: join(userData, 'packages'),
    netProxy,
    async check(path) {
      // a bundle is checked when it is unpacked
      const owner = isMac && path.endsWith('.zip') ? 'own' : await ownerOf(path)
      if (owner !== 'own')
        throw new Error(isRefused(owner) ? refusals[owner] : '没有可用的发布者信息，无法校验更新')
    },
    async install(path) {
      if (isMac) return swap.applyZipUpdate(path)
      await desktop.files.open(path)
      shell.quit()
    },
    ...(isMac && installation.isPackaged && { prepare: swap.prepareZipUpdate }),
  })
  shell.afterQuit('update', () => updater.installAtEnd())
  const onSignal = createPackageUpdater({
    updater,
    log,
    isPackaged: installation.isPackaged,
    send(message) {
      const main = windowManager.mainWindow
      if (!main || main.isDestroyed()) return log.info('主窗口已销毁')
      if (message.type !== 'update.eleProgress') log.info('发送升级消息给渲染进程', { message })
      main.webContents.send('update.sendRendererMessage', message)
    },
    tellDeveloper: () =>
      void desktop.dialogs.ask({ type: 'info', message: '开发环境不重启升级！', buttons: ['确定'] }),
  })
  router.on('update.eleSignals', (_from, signal) => void onSignal(signal))

  const launcher = createLauncher({
    installation,
    script: shell.getBuiltPath('update/index.js'),
    userData,
    logPath: shell.ctx.logPath,
    log,
    publisherKey: () => publisher().key,
    getNetProxy: () => netProxy.get(),
    relaunch: () => shell.quitAndRelaunch(),
  })
  registerIncrementalChannels(shell, launcher, log)
  const { version, buildVersion } = installation
  log.info('升级通道已注册', { folder: process.cwd(), version: `v${version}-${buildVersion}` })
  return launcher
}
