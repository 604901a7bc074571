import { type Logger } from '#main/types'
import { type Desktop } from '#runtime/types'

export interface OpenResult {
  ok: boolean
  /** What took the address: "default", or "clipboard" when nothing did; "noop" without an address. */
  via: string
}

/** Opens an address in the user's browser. What cannot be opened is copied, and the user is told so. */
export async function openExternalSafe(desktop: Desktop, logger: Logger, url: string): Promise<OpenResult> {
  if (!url) return { ok: false, via: 'noop' }
  if (await desktop.files.openExternal(url).catch(() => false)) return { ok: true, via: 'default' }
  logger.error('打开外部链接失败', { url })
  await desktop.clipboard
    .write({ text: url })
    .catch((error: unknown) => logger.error('写入剪贴板失败', { error }))
  try {
    desktop.notifications.show({
      title: '无法打开浏览器',
      body: '链接已复制到剪贴板，请手动粘贴打开',
    })
  } catch (error) {
    logger.error('显示通知失败', { error })
  }
  return { ok: false, via: 'clipboard' }
}
