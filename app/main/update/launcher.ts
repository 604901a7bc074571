/*
 * Runs one file updater at a time as a separate process and relays between it and the page. A
 * start passes the manifest through signature and age checks; only then is a process forked, or
 * the one that runs told to restart with the new manifest. Later calls turn into messages to that
 * process, and its answers come back as page messages or as a relaunch of the client. An update
 * left on disk takes the same path at the next start, without a page to hear of it.
 */
import { type ChildProcess, fork } from 'node:child_process'
import { existsSync, rmSync } from 'node:fs'
import type { UpdateMessage } from '#constant/channels/update'
import type { NetProxySetting } from '#constant/records'
import { isNewerRelease, isOutdated } from '#constant/releaseVersion'
import { UpgradeType } from '#constant/upgrade'
import type { Installation } from '#main/installation'
import { type UpdateManifest, readManifest } from '#main/update/manifest'
import { MESSAGE_TYPES, type MessageType, type ProcessMessage } from '#main/update/processMessages'
import { createUpdateFs, tempUpdateFile, updateFiles } from '#main/update/updateFs'
import type { Logger } from '#main/types'

export interface LauncherParts {
  installation: Pick<Installation, 'isPackaged' | 'resources' | 'version' | 'buildVersion'>
  /** The file updater. */
  script: string
  userData: string
  logPath: string
  log: Logger
  /**
   * Asked anew at each use. An empty answer makes readManifest refuse the manifest and keeps a
   * quiet failure from deleting the stored update.
   */
  publisherKey: () => string
  getNetProxy: () => Promise<NetProxySetting | undefined>
  /** Ends the client and starts it again. */
  relaunch: () => void
}

interface StartUp {
  /** Nobody is asked: the update was left at the last end. */
  quiet?: boolean
  manifest: unknown
  sendRendererMessage: (message: UpdateMessage) => void
}

/** Starts the file updater, and speaks between it and the page. */
export function createLauncher(parts: LauncherParts) {
  const { installation, userData, log } = parts
  const fs = createUpdateFs(log)
  // Set by the fork and cleared once the process reports CLOSED or exits. It decides whether
  // startUp forks or sends RESTART, and what tell answers.
  let child: ChildProcess | undefined

  const failures: Partial<Record<MessageType, string>> = {
    [MESSAGE_TYPES.START]: '向升级子进程发送 START 消息失败',
    [MESSAGE_TYPES.RESTART]: '发送 RESTART 消息失败',
    [MESSAGE_TYPES.UPGRADE_NOW]: '发送 UPGRADE_NOW 消息失败',
    [MESSAGE_TYPES.UPGRADE_NEXT]: '发送 UPGRADE_NEXT 消息失败',
    [MESSAGE_TYPES.DESTROY_CLEAN]: '发送 DESTROY_CLEAN 消息失败',
  }
  /** Whether there is a process that hears it. */
  function tell(type: MessageType, data?: unknown): boolean {
    // The answer comes before delivery: true means only that a process is held. A failed send
    // reaches the log later, under the type itself where failures has no text.
    child?.send({ type, data }, error => error && log.error(failures[type] ?? type, error))
    return child !== undefined
  }

  const isPercent = (data: unknown): data is { percent: string } =>
    typeof data === 'object' && data !== null && 'percent' in data

  function hear({ type, data }: ProcessMessage, send: StartUp['sendRendererMessage']) {
    switch (type) {
      case MESSAGE_TYPES.PROGRESS:
        log.info('升级下载进度', { percent: isPercent(data) && data.percent })
        return send({ type: 'update.incProcess', des: data })
      case MESSAGE_TYPES.CLOSED:
        log.info('通知主窗口结束了', { data })
        return send({ type: 'update.incClosed', des: data })
      case MESSAGE_TYPES.READY:
        log.info('通知主窗口做用户确认')
        return send({ type: 'update.incReady' })
      case MESSAGE_TYPES.RELAUNCH:
        log.info('重启Korvane')
        if (installation.isPackaged) parts.relaunch()
        return
      default:
        log.error('处理子进程消息出错', { type })
    }
  }

  /** What cannot be finished is not tried at each start. */
  const forget = () => rmSync(tempUpdateFile(userData), { force: true })

  async function startUp({ quiet, manifest: given, sendRendererMessage }: StartUp): Promise<boolean> {
    log.info('启动升级程序')
    const fallBack = () => {
      // without the publisher's key nobody can say what is left; the next start may have it
      if (quiet && parts.publisherKey()) forget()
      sendRendererMessage({ type: 'update.incClosed', des: { type: UpgradeType.Full } })
      return false
    }
    const netProxy = (await parts.getNetProxy()) ?? {}
    const resources = installation.isPackaged ? installation.resources : process.env.RESOURCES_PATH
    if (!resources) return false
    const manifest = await readManifest(given, parts.publisherKey()).catch((error: unknown) => {
      log.error('无法校验清单签名', { error })
      return undefined
    })
    if (!manifest) {
      log.error('清单签名校验失败')
      return fallBack()
    }
    // whoever has kept an old manifest could bring back what was mended since
    const offered = `${manifest.version}-${manifest.buildVersion}`
    if (isOutdated(offered, { version: installation.version, build: installation.buildVersion })) {
      log.error('清单比当前版本旧', { offered })
      return fallBack()
    }
    // A second process would replace the same files, so the one that runs gets the new manifest
    // instead. This comes after the checks, so a RESTART carries a verified manifest too.
    if (child) {
      log.info('再次运行更新程序')
      return tell(MESSAGE_TYPES.RESTART, { manifest })
    }
    if (!existsSync(parts.script)) {
      log.error('找不到升级程序', { path: parts.script })
      return fallBack()
    }
    // This replaces the environment, so the process inherits no variable that is not named here.
    // Values are text: a packaged client gives development 'false', while quiet is left out unless
    // it is set.
    const env = {
      KORVANE_USERDATA_PATH: parts.logPath,
      development: String(!installation.isPackaged),
      resourcesPath: resources,
      ...(quiet && { quiet: 'true' }),
      userDataPath: userData,
      NODE_EXTRA_CA_CERTS: process.env.NODE_EXTRA_CA_CERTS,
    }
    // The client may end amid the files that it replaces.
    const started = fork(parts.script, [], { env, execArgv: [], stdio: 'ignore', detached: true })
    child = started
    // After CLOSED a new process may be forked while the old one is still ending. The comparison
    // keeps the old one's late exit from clearing the new child.
    const forgetChild = () => {
      if (child === started) child = undefined
    }
    started.on('message', (message: ProcessMessage) => {
      // it hears nothing more
      if (message.type === MESSAGE_TYPES.CLOSED) forgetChild()
      hear(message, sendRendererMessage)
    })
    // Node throws an 'error' event that has no listener, which would hit the client itself.
    started.on('error', error => log.error('升级子进程出错', error))
    // Code 1 after a quiet start deletes the stored update, so the next start does not repeat it.
    // Code 0 keeps the file here, and so does an end by a signal, where code is null.
    started.on('exit', code => {
      forgetChild()
      if (quiet && code) forget()
      log.info('升级子进程退出', { code })
    })
    // neither has room or is safe in the environment
    tell(MESSAGE_TYPES.START, { manifest, netProxy })
    log.info('升级进程启动成功', { pid: started.pid })
    return true
  }

  return {
    startUp,
    upgrade() {
      log.info('立刻升级')
      return tell(MESSAGE_TYPES.UPGRADE_NOW)
    },
    nextUpgrade() {
      log.info('下次打开应用时升级')
      return tell(MESSAGE_TYPES.UPGRADE_NEXT)
    },
    cleanUpdateCache() {
      // While a process is held, the files are left to it; deleting them here as well could pull
      // them away beneath it.
      if (tell(MESSAGE_TYPES.DESTROY_CLEAN)) return
      for (const path of updateFiles(userData)) rmSync(path, { recursive: true, force: true })
    },

    /** Finishes an update that was left for this start. Answers whether the client had better wait for it. */
    async resumeIncrementalUpdate(): Promise<boolean> {
      const file = tempUpdateFile(userData)
      if (!existsSync(file)) {
        log.info('增量更新模块，没有未完成的更新')
        return false
      }
      log.info('增量更新模块')
      try {
        const manifest = fs.readJsonSync(file) as UpdateManifest | undefined
        const running = { version: installation.version, build: installation.buildVersion }
        const left = { version: manifest?.version, build: manifest?.buildVersion }
        // Only a first look at an unverified file; startUp checks the signature and the age
        // itself.
        if (!isNewerRelease(running, left)) return false
        log.info('继续上次的更新(main-temporary)', { left, running })
        // Without await a rejection would pass by the catch below and reach the caller.
        return await startUp({ quiet: true, manifest, sendRendererMessage() {} })
      } catch (error) {
        // the client starts either way
        log.error('异常(main-temporary)', { error })
        return false
      }
    },
  }
}
export type Launcher = ReturnType<typeof createLauncher>
