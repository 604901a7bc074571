import type { UpdateManifest } from '#main/update/manifest'
import { MESSAGE_TYPES, type ProcessMessage } from '#main/update/processMessages'
import type { Logger } from '#main/types'
import type { FileUpdater } from './FileUpdater'

/** Does what the shell says. What it says meanwhile is dropped. */
export function createFlow(updater: FileUpdater, log: Logger) {
  const handlers: Record<string, (data: unknown) => unknown> = {
    [MESSAGE_TYPES.START]: () => updater.start(),
    [MESSAGE_TYPES.RESTART]: data => updater.restart((data as { manifest: UpdateManifest }).manifest),
    [MESSAGE_TYPES.UPGRADE_NEXT]: () => updater.upgradeNext(),
    [MESSAGE_TYPES.UPGRADE_NOW]: () => updater.upgradeNow(),
    [MESSAGE_TYPES.DESTROY_CLEAN]: () => updater.destroyAndClean(),
  }
  let isBusy = false
  return async ({ type, data }: ProcessMessage): Promise<void> => {
    if (isBusy) return
    isBusy = true
    log.info('接收参数', { type })
    try {
      const run = handlers[type]
      if (!run) throw new Error(`no such message: ${type}`)
      await run(data)
    } catch (error) {
      log.error('处理消息出错', { type, error })
    } finally {
      isBusy = false
    }
  }
}
