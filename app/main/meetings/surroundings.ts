/*
 * Picks the plug-in's file for a platform and processor, and prepares the environment for running
 * it on Linux. `tencentFolders` gives candidate folders in order of preference, and `findPlugin`
 * takes the first hit. `linuxSurroundings` builds on the given environment and, in a Wayland
 * session, lets a shell script adjust it.
 */
import { execFile } from 'node:child_process'
import { existsSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import { promisify } from 'node:util'
import type { Logger } from '#main/types'

/**
 * Order counts, since the first folder with a plug-in wins. A pair that is absent here, such as
 * `win32 ia32`, falls back to `win/win32`.
 */
const folders: Record<string, string[]> = {
  'darwin arm64': ['mac/arm64', 'mac/universal'],
  'darwin x64': ['mac/universal'],
  'win32 x64': ['win/x64'],
  'linux x64': ['linux/x64'],
  'linux arm64': ['linux/arm64'],
}

/** Where the meeting provider's plug-in may lie, for this computer. */
export const tencentFolders = (platform = process.platform, arch = process.arch): string[] =>
  (folders[`${platform} ${arch}`] ?? ['win/win32']).map(folder => join('plugins/tencentSDK', folder))

/** The plug-in in the first folder that has one: a native module, or a script that loads it. */
export function findPlugin(candidates: readonly string[]): string | undefined {
  for (const base of candidates) {
    for (const folder of [base, join(base, 'Release')]) {
      const names = existsSync(folder) ? readdirSync(folder) : []
      // `index.js` wins over a `.node` file only within one folder: a `.node` in the base still
      // comes before an `index.js` in `Release`.
      const name = names.find(found => found === 'index.js') ?? names.find(found => found.endsWith('.node'))
      if (name) return join(folder, name)
    }
  }
  return undefined
}

const waylandScript = '/opt/x11-wayland/x11-ext.sh'

async function readWaylandScript(env: NodeJS.ProcessEnv): Promise<Record<string, string>> {
  const { stdout } = await promisify(execFile)('/bin/bash', ['-c', `source ${waylandScript} && env`], { env })
  return Object.fromEntries(
    stdout.split('\n').flatMap(line => {
      // Only the first `=` divides, so `A=b=c` gives `A` the value `b=c`. Lines with no name
      // before `=` are dropped.
      const at = line.indexOf('=')
      return at > 0 ? [[line.slice(0, at), line.slice(at + 1)]] : []
    }),
  )
}

/**
 * What the plug-in finds around itself on Linux. `isUnsupported`: it needs X11, and nothing on this desktop lends it
 * some.
 */
export async function linuxSurroundings(base: string, given: NodeJS.ProcessEnv, logger: Logger) {
  const env: NodeJS.ProcessEnv = {
    ...given,
    LD_LIBRARY_PATH: `${join(base, 'Release/lib')}:${given.LD_LIBRARY_PATH ?? ''}`,
    PATH: `${join(base, 'Release')}:${given.PATH ?? ''}`,
    QT_PLUGIN_PATH: join(base, 'Release/plugins'),
    TZ: 'Asia/Shanghai',
    LC_ALL: 'zh_CN.UTF-8',
  }
  if (given.XDG_SESSION_TYPE !== 'wayland') return { env, isUnsupported: false }
  if (!existsSync(waylandScript)) return { env, isUnsupported: true }
  try {
    const { LD_LIBRARY_PATH = '', XDG_SESSION_TYPE } = await readWaylandScript(env)
    const known = env.LD_LIBRARY_PATH ?? ''
    // Keeps the plug-in's own libraries findable: with `/p/Release/lib:/usr/lib` known and `/x11`
    // from the script, the result is `/p/Release/lib:/usr/lib:/x11`.
    env.LD_LIBRARY_PATH = LD_LIBRARY_PATH.includes(known) ? LD_LIBRARY_PATH : `${known}:${LD_LIBRARY_PATH}`
    env.XDG_SESSION_TYPE = XDG_SESSION_TYPE
    delete env.WAYLAND_DISPLAY
    logger.info('wayland env updated')
    return { env, isUnsupported: false }
  } catch (err) {
    logger.error('读取 wayland 环境变量失败', { err })
    return { env, isUnsupported: true }
  }
}
