import { appName } from '#constant/product'
import { isMac, ohos } from '#main/platform'
import type { BrelWindow } from '#main/types'

/** Until it gets one here or in `kindOptions`, a window has the title of its document in `app/renderer`. */
export function setDockTitle({ nativeWindow }: BrelWindow, text: string) {
  const named = isMac || ohos ? `${appName}${text && `（${text}）`}` : text
  nativeWindow.setTitle(named || appName)
}
