import { BrowserType, kindOf } from '#constant/browserKinds'
import type { PageRelations } from '#main/messages/access'
import type { Shell } from '#main/types'

export function pageRelations(
  shell: Pick<Shell, 'runtime' | 'windowManager'>,
  { opened, isOpener }: Pick<PageRelations, 'opened' | 'isOpener'>,
): PageRelations {
  const windowOf = (pageId: number) => shell.windowManager.fromWebContentsId(pageId)
  return {
    isOwn: page => page.kind === 'own' && page.url.startsWith(`${shell.runtime.origin}/`),
    ownerPageId: page => windowOf(page.id)?.webContents.id,
    mainPageId: () => shell.windowManager.mainWindow?.webContents.id,
    isWidget: page => kindOf(windowOf(page.id)?.browserType ?? 0) === BrowserType.WidgetWindow,
    opened,
    isOpener,
  }
}
