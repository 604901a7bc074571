import { existsSync } from 'node:fs'
import { createRequire } from 'node:module'
import type { Logger } from '#main/types'

/** What a plug-in offers. One that is not installed, or does not load, offers nothing. */
export function loadNativeModule(file: string, logger: Logger): Record<string, unknown> {
  if (!existsSync(file)) return {}
  try {
    const offered = createRequire(file)(file) as Record<string, unknown>
    logger.info('node 模块加载完成', { file })
    return offered
  } catch (err) {
    logger.error('node 模块加载失败', { file, err })
    return {}
  }
}
