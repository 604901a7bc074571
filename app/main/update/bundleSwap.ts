import { spawn } from 'node:child_process'
import { randomBytes } from 'node:crypto'
import { readdirSync, writeFileSync } from 'node:fs'
import { mkdir, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { basename, dirname, join, relative, resolve } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { type Release, isOutdated } from '#constant/releaseVersion'
import { refusals } from '#constant/upgrade'
import type { runTool } from '#runtime/desktop/runTool'
import type { PackageSignature } from '#runtime/types'
import { swapScript } from '#main/update/swapScript'
import type { Logger } from '#main/types'

export interface SwapParts {
  isPackaged: boolean
  isMac: boolean
  /** The running program. */
  execPath: string
  log: Logger
  run: typeof runTool
  running: Release
  signatureOf: (bundle: string) => Promise<PackageSignature | undefined>
  quit: () => void
  /** Starts the script apart from this process. */
  start?: (script: string, env: NodeJS.ProcessEnv) => void
}

const quitPause = 500
const newPath = (prefix: string, suffix = '') =>
  join(tmpdir(), `${prefix}${randomBytes(8).toString('hex')}${suffix}`)

const startApart = (script: string, env: NodeJS.ProcessEnv) =>
  spawn('/bin/bash', [script], { env, detached: true, stdio: 'ignore' }).unref()

const isBundle = (name: string) => name.endsWith('.app')

/** The first one that lies at the top, else the first below; nothing inside a bundle is looked at. */
function findBundle(folder: string): string | undefined {
  const folders = readdirSync(folder, { withFileTypes: true }).filter(entry => entry.isDirectory())
  const found = folders.find(({ name }) => isBundle(name))
  if (found) return join(folder, found.name)
  for (const { name } of folders) {
    const deeper = findBundle(join(folder, name))
    if (deeper) return deeper
  }
}

function installedBundle(execPath: string) {
  const bundle = dirname(dirname(dirname(execPath)))
  if (!isBundle(basename(bundle))) throw new Error(`无法从 execPath 推断 .app 路径: ${execPath}`)
  return bundle
}

const isInside = (path: string, folder: string) => {
  const way = relative(folder, path)
  return way !== '' && way.split(/[/\\]/)[0] !== '..'
}

function checkPlaces(staged: string, installed: string) {
  const [from, to] = [resolve(staged), resolve(installed)]
  if (from === to) throw new Error('staging 路径与安装路径相同，拒绝操作')
  if (isInside(from, to)) throw new Error('staging 路径在安装目录内部，拒绝操作')
  if (isInside(to, from)) throw new Error('安装路径在 staging 目录内部，拒绝操作')
}

/** Puts a downloaded bundle in the place of the one that runs (macOS). A script does it once the client has ended. */
export function createBundleSwap(parts: SwapParts) {
  const { log, start = startApart } = parts

  async function run(program: string, ...args: string[]) {
    const { code, stderr } = await parts.run(program, args)
    if (code) throw new Error(stderr.trim() || `${program} ended with ${code}`)
  }

  async function stageZip(zip: string, staging: string) {
    log.info('解压 ZIP', { zip, staging })
    await run('ditto', '-x', '-k', zip, staging)
    const bundle = findBundle(staging)
    if (!bundle) throw new Error('ZIP 中未找到 .app bundle')
    return bundle
  }

  async function stageImage(image: string, staging: string) {
    const mount = newPath('dmg-mount-')
    await mkdir(mount)
    try {
      log.info('挂载 DMG', { image, mount })
      await run('hdiutil', 'attach', '-nobrowse', '-readonly', '-noautoopen', '-mountpoint', mount, image)
      const name = readdirSync(mount).find(isBundle)
      if (!name) throw new Error('DMG 中未找到 .app bundle')
      log.info('ditto .app 到 staging', { name })
      await run('ditto', join(mount, name), join(staging, name))
      return join(staging, name)
    } finally {
      await run('hdiutil', 'detach', mount).catch(() =>
        run('hdiutil', 'detach', mount, '-force').catch(() => {}),
      )
      await rm(mount, { recursive: true, force: true })
    }
  }

  async function checkPublisher(staged: string, installed: string) {
    const found = await parts.signatureOf(staged)
    if (!found || found.publisher !== (await parts.signatureOf(installed))?.publisher) {
      throw new Error('代码签名校验失败，拒绝操作')
    }
    if (isOutdated(found.release, parts.running)) throw new Error(refusals.outdated)
  }

  /** Unpacks and checks the new bundle. The answer puts it in its place once the client has ended. */
  async function stage(kind: 'ZIP' | 'DMG', path: string, staging: string) {
    await mkdir(staging)
    try {
      const staged = await (kind === 'ZIP' ? stageZip : stageImage)(path, staging)
      const installed = installedBundle(parts.execPath)
      checkPlaces(staged, installed)
      await checkPublisher(staged, installed)
      return ({ opens }: { opens: boolean }) => {
        const newName = basename(staged) === basename(installed) ? '' : basename(staged)
        const script = newPath('app-apply-', '.sh')
        writeFileSync(script, swapScript(process.pid), { mode: 0o755 })
        log.info('启动 apply.sh', { script, staged, installed, newName })
        start(script, {
          ...process.env,
          SOURCE_APP: staged,
          DEST_APP: installed,
          NEW_APP_NAME: newName,
          REMOVE_STAGING: staging,
          SCRIPT_SELF: script,
          OPENS: opens ? 'yes' : '',
        })
      }
    } catch (error) {
      await rm(staging, { recursive: true, force: true })
      throw error
    }
  }

  async function apply(kind: 'ZIP' | 'DMG', path: string) {
    if (!parts.isPackaged) return log.info(`开发环境，跳过 ${kind} 覆盖安装`)
    if (!parts.isMac) throw new Error(`${kind} 升级仅支持 macOS`)
    log.info(`开始处理 ${kind} 升级`, { path })
    const swap = await stage(kind, path, newPath('app-gray-extract-'))
    swap({ opens: true })
    void sleep(quitPause).then(parts.quit)
  }

  return {
    applyZipUpdate: (path: string) => apply('ZIP', path),
    applyDmgUpdate: (path: string) => apply('DMG', path),
    /** Readies an archive for the client's end, which has no time to unpack it. The answer installs it. */
    async prepareZipUpdate(path: string) {
      const swap = await stage('ZIP', path, `${path}.unpacked`)
      return () => swap({ opens: false })
    },
  }
}
