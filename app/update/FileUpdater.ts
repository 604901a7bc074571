import { existsSync, mkdirSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { type UpgradeTypeText, UpgradeType } from '#constant/upgrade'
import { digestOf } from '#main/update/digestOf'
import { type GroupName, type UpdateManifest, groupNames } from '#main/update/manifest'
import { MESSAGE_TYPES, type ProcessMessage } from '#main/update/processMessages'
import { type UpdateFs, tempUpdateFile, updateFiles } from '#main/update/updateFs'
import type { Logger } from '#main/types'
import { installedFiles } from './localManifest'
import {
  type ChangedFile,
  UPDATE_ACTIONS,
  UPDATE_STATUS,
  UPDATE_TYPES,
  goOnWith,
  has,
  isFetched,
  newRecord,
  sumOf,
} from './updateRecord'

const { COMPARED, DOWNLOADED, CHECKED, UPDATED } = UPDATE_STATUS
const mostAttempts = 3
/** In this order: the shell starts with what it finds of the others. */
const replaced: GroupName[] = ['main', 'renderers', 'preload']

export interface UpdaterParts {
  userData: string
  /** Holds the installed application. */
  resources: string
  /** Nobody is asked before files are replaced. */
  quiet: boolean
  log: Logger
  fs: UpdateFs
  send: (message: ProcessMessage) => void
  /** Ends the process. With a type the shell is told how. */
  exit: (type?: UpgradeTypeText) => void
  /** Answers with the bytes that have come; 0 when the file did not. */
  downloadFile: (url: string, path: string, onProgress: (loaded: number) => void) => Promise<number>
}

/** Brings the installed files to the state that a manifest describes. */
export class FileUpdater {
  readonly #folder: string
  #record!: ReturnType<typeof newRecord>
  #reported = 0

  constructor(
    private readonly parts: UpdaterParts,
    private manifest: UpdateManifest,
  ) {
    this.#folder = join(parts.userData, 'update')
    mkdirSync(this.#folder, { recursive: true })
    this.initUpdateData(manifest)
  }

  initUpdateData(manifest: UpdateManifest) {
    this.manifest = manifest
    const stored = this.parts.fs.readJsonSync(join(this.#folder, 'compare.json'))
    const known = goOnWith(stored, manifest)
    if (stored && !known) this.#clean()
    this.#record = known ?? newRecord(manifest)
    this.#reported = 0
    this.parts.log.info('updater 初始化成功', { isWin: process.platform === 'win32' })
  }

  /** Goes on at the first step that is not done. */
  async start() {
    if (this.#mayRun(COMPARED, 'updater-comparisonManifest', true)) await this.#compare()
    if (this.#record.updateType === UPDATE_TYPES.NONE && this.parts.quiet) return this.#finish()
    if (this.#mayRun(DOWNLOADED, 'updater-downloadFiles') && !(await this.#download())) return
    if (this.#mayRun(CHECKED, 'updater-checkUpgradeList') && !(await this.#check())) return
    if (!this.#mayRun(UPDATED, 'updater-upgradeNow')) return
    if (this.parts.quiet) this.upgradeNow()
    else this.parts.send({ type: MESSAGE_TYPES.READY })
  }

  async restart(manifest: UpdateManifest) {
    this.initUpdateData(manifest)
    await this.start()
  }

  upgradeNow() {
    const { log, send } = this.parts
    for (let attempt = 1; attempt <= mostAttempts; attempt++) {
      const isDone = replaced.every(group => this.#replace(group))
      log.info(isDone ? '批量替换和创建新的文件夹成功' : '批量替换和创建新的文件夹失败')
      if (!isDone) continue
      log.info('通知主进程重载或重启')
      this.#clean()
      send({ type: MESSAGE_TYPES.RELAUNCH })
      return this.parts.exit(UpgradeType.Incremental)
    }
    this.#giveUp('替换文件失败，走全量升级')
  }

  /** The shell's own files now, the rest when it starts the next time. */
  upgradeNext() {
    this.parts.log.info('下次启动时更新')
    this.parts.fs.writeJsonSync(tempUpdateFile(this.parts.userData), this.manifest)
    if (!this.#replace('main', 'keepOld')) this.#giveUp('替换 main 出错，降级为全量更新')
  }

  destroyAndClean() {
    this.#restore()
    this.#clean()
    this.parts.exit()
  }

  #entries = () => groupNames.flatMap(name => Object.entries(this.#record[name]))
  #copyOf = (key: string) => join(this.#folder, 'resources', key)
  #backupOf = (key: string) => join(this.#folder, 'backup', key)
  #installed = (key: string) => join(this.parts.resources, key)

  #save() {
    this.parts.fs.writeJsonSync(join(this.#folder, 'compare.json'), this.#record)
  }

  #reach(step: number) {
    this.#record.status |= step
    this.#save()
  }

  #mayRun(step: number, name: string, force = false) {
    const { status, updateType } = this.#record
    const runs = (force || updateType > UPDATE_TYPES.NONE) && status === step - 1
    this.parts.log.info(`${name} ${runs ? '执行' : '跳过'}`, { status, step })
    return runs
  }

  #clean() {
    this.parts.log.info('清理增量升级缓存')
    for (const path of updateFiles(this.parts.userData)) rmSync(path, { recursive: true, force: true })
  }

  #finish() {
    this.#clean()
    this.parts.exit(UpgradeType.Incremental)
  }

  /** The old client stays as it was, and what is left of the new one is not tried again. */
  #giveUp(reason: string) {
    this.parts.log.error(reason)
    this.#restore()
    this.#clean()
    this.parts.exit(UpgradeType.Full)
  }

  async #compare() {
    const record = this.#record
    for (const group of groupNames) {
      const installed = await installedFiles(this.parts.resources, group)
      const { files } = this.manifest[group]
      const note = (key: string, file: { size: number; digest: string }, action: number) =>
        void (record[group][key] = { ...file, action, status: record.status | COMPARED })
      for (const [key, file] of Object.entries(installed)) {
        if (!Object.hasOwn(files, key)) note(key, file, UPDATE_ACTIONS.DELETE)
      }
      for (const [key, file] of Object.entries(files)) {
        const own = installed[key]
        if (own?.digest !== file.digest) note(key, file, own ? UPDATE_ACTIONS.UPDATE : UPDATE_ACTIONS.ADD)
      }
      if (Object.keys(record[group]).length) record.updateType |= UPDATE_TYPES.RELAUNCH
    }
    record.size = sumOf(
      this.#entries()
        .map(([, file]) => file)
        .filter(isFetched),
    )
    this.#reach(COMPARED)
    this.parts.log.info('清单比对完成')
  }

  async #download() {
    this.parts.log.info('执行 downloadFiles')
    const results = await Promise.all(groupNames.map(name => this.#downloadGroup(name)))
    if (results.includes(false)) {
      this.#giveUp('批量下载文件失败，降级为全量更新')
      return false
    }
    this.parts.log.info('批量下载文件成功')
    this.#reach(DOWNLOADED)
    return true
  }

  async #downloadGroup(name: GroupName) {
    let isWhole = true
    for (const [key, file] of Object.entries(this.#record[name])) {
      if (has(file, DOWNLOADED)) continue
      if (!isFetched(file) || (await this.#fetch(key, file))) file.status |= DOWNLOADED
      else isWhole = false
      this.#save()
    }
    return isWhole
  }

  async #fetch(key: string, { size }: ChangedFile) {
    const base = this.#record.publicPath.replace(/\/$/, '')
    const url = `${base}/${process.platform}${key}?${Date.now()}`
    let counted = 0
    const count = (loaded: number) => {
      this.#record.sizeDownloaded += loaded - counted
      counted = loaded
      this.#tellProgress()
    }
    const loaded = await this.parts.downloadFile(url, this.#copyOf(key), count)
    count(loaded)
    if (loaded === size) return true
    count(0)
    this.parts.log.error('文件下载失败', { key, size, loaded, url })
    return false
  }

  #tellProgress() {
    const { size, sizeDownloaded } = this.#record
    const percent = size ? Math.floor((sizeDownloaded / size) * 100) : 0
    if (!this.#reported || percent - this.#reported >= 0.9) {
      const data = { size, sizeDownloaded, percent: String(percent) }
      this.parts.send({ type: MESSAGE_TYPES.PROGRESS, data })
    }
    this.#reported = percent
  }

  async #check() {
    for (const [key, file] of this.#entries()) {
      if (!isFetched(file)) continue
      const path = this.#copyOf(key)
      if (
        has(file, DOWNLOADED) &&
        existsSync(path) &&
        (await digestOf(path, 'sha256', 'hex')) === file.digest
      )
        continue
      this.#giveUp('清单校验失败')
      return false
    }
    for (const [, file] of this.#entries()) file.status |= CHECKED
    this.parts.log.info('清单校验成功')
    this.#reach(CHECKED)
    return true
  }

  /** A file that should go and is gone already is no failure. The running client may still load old ones. */
  #replace(name: GroupName, old: 'keepOld' | 'dropOld' = 'dropOld') {
    const { fs } = this.parts
    let isDone = true
    for (const [key, file] of Object.entries(this.#record[name])) {
      if (has(file, UPDATED) || (old === 'keepOld' && !isFetched(file))) continue
      const installed = this.#installed(key)
      const isKept =
        !existsSync(installed) ||
        existsSync(this.#backupOf(key)) ||
        fs.copyFileSync(installed, this.#backupOf(key))
      const isReplaced =
        isKept && (isFetched(file) ? fs.copyFileSync(this.#copyOf(key), installed) : fs.unlinkSync(installed))
      if (isReplaced) file.status |= UPDATED
      else if (isFetched(file) || existsSync(installed)) isDone = false
    }
    this.#save()
    return isDone
  }

  /** Old and new files side by side may not start. */
  #restore() {
    const { fs } = this.parts
    // what came back from a full disk needs the room
    rmSync(join(this.#folder, 'resources'), { recursive: true, force: true })
    for (const [key, file] of this.#entries()) {
      if (!has(file, UPDATED)) continue
      if (file.action === UPDATE_ACTIONS.ADD) fs.unlinkSync(this.#installed(key))
      else fs.copyFileSync(this.#backupOf(key), this.#installed(key))
      file.status &= ~UPDATED
    }
  }
}
