/*
 * Loads the second provider's program on first use, hands it a start request, and passes its
 * callbacks to the window that asked last. `initAndStart` sets `plugin` and `last`, which the
 * events and the other methods share. When the program ends, `plugin` is cleared, and the next
 * start loads it again.
 */
import type { ZhumuStartRequest } from '#constant/meetings'
import type { Plugin } from '#main/plugins/pluginProcess'
import type { BrelWindow, Logger } from '#main/types'
import type { PluginEvents } from './tencentHost'

type Start = ZhumuStartRequest & { path?: string }

interface Parts {
  /** Rejects, saying why, when there is no plug-in. */
  startPlugin(events: PluginEvents): Promise<{ plugin: Plugin }>
  tell(window: BrelWindow, result: Record<string, unknown>): void
  /** What users read when the program has ended by itself. */
  endText(): string
  logger: Logger
}

const running = 3

/** Drives the second provider's program, which does all in one call. */
export function createZhumuHost({ startPlugin, tell, endText, logger }: Parts) {
  let plugin: Plugin | undefined
  // Where results go: the window and `extend` of the latest request, so a new start also redirects
  // what an earlier one still reports.
  let last: { window: BrelWindow; extend: object } | undefined

  const events: PluginEvents = {
    onHeard(result) {
      const { type, code } = (result ?? {}) as Record<string, unknown>
      logger.info('瞩目回调', { type, code })
      // `extend` is put last and so replaces a field of that name in the result.
      if (last) tell(last.window, { ...(result as object), extend: last.extend })
    },
    onEnd() {
      logger.error('瞩目会议组件意外退出')
      plugin = undefined
    },
  }

  return {
    async initAndStart(window: BrelWindow, request: Start) {
      plugin ??= (await startPlugin(events)).plugin
      logger.info('瞩目会议初始化启动')
      // Set before the call, because results can arrive while it is still running.
      last = { window, extend: request.extend ?? {} }
      await plugin.callWithListener('initAndStart', request).catch((error: unknown) => {
        // A cleared `plugin` means the program went during the call, so the user gets the readable
        // text in place of the call's own error.
        throw plugin ? error : new Error(endText())
      })
    },
    closeMeeting: async () =>
      void (await plugin
        ?.call('closeMeeting')
        .catch((err: unknown) => logger.error('zhumuSDK 关闭失败', { err }))),
    // Gives 1 for status 3 and 0 for any other, also when no program is loaded.
    inZhumuMeeting: async () => Number((await plugin?.call('getMeetingStatus')) === running),
    stop() {
      plugin?.stop()
      plugin = undefined
    },
  }
}
